#!/usr/bin/env python3
"""Draws the parts that exist in several sizes or colours: buttons, ribbons, panels, slide-outs, progress bars and flags.

Run this script after you have changed a shape, a colour or the sizes at the end of the script. All other parts in this folder are
drawn by hand.
"""
from pathlib import Path

SVG = '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 {w} {h}" width="{w}" height="{h}">\n'
FINE = '<filter id="fine" x="-20%" y="-20%" width="140%" height="140%"><feGaussianBlur stdDeviation="1.5"/></filter>'

# The colours of each button:
# - the front from top to bottom: light, body, shade
# - the front of a pressed button from top to bottom: edge, middle, edge
# - the outline, the lower edge, the light on the lower edge, the light on the rim, the shadow on a pressed front
BUTTONS = {
    "green": (("#c8f55e", "#7cd534", "#3fa82c"), ("#5cb02a", "#6cc634", "#58b830"), "#124a20", "#1f7d2b", "#6fd048", "#eeffa8", "#17692a"),
    "orange": (("#ffe27a", "#ffac2c", "#ee760c"), ("#ee8816", "#fc9e26", "#f08a18"), "#6a2205", "#b4460a", "#ffb04e", "#fff4bc", "#a83c08"),
    "red": (("#ff9e72", "#f4442c", "#c4161e"), ("#cf2822", "#e63a2a", "#d22c22"), "#5a0a12", "#8c0c1c", "#ff7656", "#ffccaa", "#7a0818"),
    "purple": (("#d8a2fa", "#9c52de", "#6a28ae"), ("#6e2eb2", "#8642ca", "#7636ba"), "#2c0a50", "#42126e", "#a866e0", "#efd6ff", "#380a66"),
}


def stops(colours, places):
    return "".join(f'<stop offset="{at}" stop-color="{colour}"/>' for colour, at in zip(colours, places))


def write(name, title, w, h, defs, body):
    with open(Path(__file__).with_name(name + ".svg"), "w") as out:
        out.write(SVG.format(w=w, h=h) + f"  <title>{title}</title>\n  <defs>\n")
        out.writelines(f"    {line}\n" for line in defs)
        out.write("  </defs>\n")
        out.writelines(f"  {line}\n" for line in body)
        out.write("</svg>\n")


def button(colour, w, state):
    """Draws a button with a height of 108. If it is pressed, its front is 8 lower. The middle of the text is at y = 48, or 56 if pressed."""
    face, pressed, ink, lip, lip_light, rim, shadow = BUTTONS[colour]
    title = f'{colour.capitalize()} button, {w} wide, state "{state}"'
    gloss = '<linearGradient id="gloss" x1="0" y1="0" x2="0" y2="1"><stop offset="0" stop-color="#fff" stop-opacity=".85"/><stop offset="1" stop-color="#fff" stop-opacity=".12"/></linearGradient>'
    if state == "down":
        write(f"button_{colour}_{w}_down", title, w, 108, [
            f'<linearGradient id="face" x1="0" y1="0" x2="0" y2="1">{stops(pressed, (0, .4, 1))}</linearGradient>', gloss,
            f'<clipPath id="inside"><rect x="8" y="16" width="{w - 16}" height="80" rx="38"/></clipPath>', FINE,
        ], [
            f'<rect id="outline" x="3" y="11" width="{w - 6}" height="94" rx="44" fill="{ink}"/>',
            f'<rect id="lip" x="8" y="18" width="{w - 16}" height="82" rx="39" fill="{lip}"/>',
            f'<rect id="face-down" x="8" y="16" width="{w - 16}" height="80" rx="38" fill="url(#face)"/>',
            f'<g clip-path="url(#inside)"><rect id="inner-shadow" x="8" y="18" width="{w - 16}" height="90" rx="40" fill="none" stroke="{shadow}" stroke-width="11" opacity=".65" filter="url(#fine)"/></g>',
            f'<rect id="gloss-down" x="20" y="26" width="{w - 40}" height="22" rx="11" fill="url(#gloss)" opacity=".45"/>',
        ])
        return
    if state == "over":
        face = (rim, face[0], face[1])
    write(f"button_{colour}_{w}_{state}", title, w, 108, [
        f'<linearGradient id="face" x1="0" y1="0" x2="0" y2="1">{stops(face, (0, .45, 1))}</linearGradient>', gloss,
    ], [
        f'<rect id="outline" x="3" y="3" width="{w - 6}" height="102" rx="44" fill="{ink}"/>',
        f'<rect id="lip" x="8" y="14" width="{w - 16}" height="86" rx="39" fill="{lip}"/>',
        f'<path id="lip-light" d="M46 96H{w - 46}" stroke="{lip_light}" stroke-width="3" stroke-linecap="round" opacity=".8"/>',
        f'<rect id="face-up" x="8" y="8" width="{w - 16}" height="80" rx="38" fill="url(#face)"/>',
        f'<rect id="rim-light" x="10" y="10" width="{w - 20}" height="76" rx="36" fill="none" stroke="{rim}" stroke-width="3" opacity=".75"/>',
        f'<rect id="gloss-up" x="18" y="14" width="{w - 36}" height="30" rx="15" fill="url(#gloss)"/>',
        '<path id="spark" d="M24 44C24 36 28 30 34 26" fill="none" stroke="#fff" stroke-width="5" stroke-linecap="round"/>',
    ])


def round_button(colour, state):
    """Draws a round button for one icon, 112 x 112. The middle of the icon is at (56, 52), or (56, 60) if the button is pressed."""
    face, pressed, ink, lip, lip_light, rim, shadow = BUTTONS[colour]
    title = f'{colour.capitalize()} round button, state "{state}"'
    if state == "down":
        write(f"round_{colour}_down", title, 112, 112, [
            f'<radialGradient id="face" cx=".5" cy=".7" r=".8">{stops((pressed[1], pressed[0]), (0, 1))}</radialGradient>',
            '<clipPath id="inside"><circle cx="56" cy="60" r="44"/></clipPath>', FINE,
        ], [
            f'<circle id="outline" cx="56" cy="60" r="49" fill="{ink}"/>', '<circle id="face-down" cx="56" cy="60" r="44" fill="url(#face)"/>',
            f'<g clip-path="url(#inside)"><circle id="inner-shadow" cx="58" cy="66" r="48" fill="none" stroke="{shadow}" stroke-width="13" opacity=".7" filter="url(#fine)"/></g>',
        ])
        return
    if state == "over":
        face = (rim, face[0], face[1])
    write(f"round_{colour}_{state}", title, 112, 112, [
        f'<radialGradient id="face" cx=".36" cy=".22" r=".88">{stops(face, (0, .45, 1))}</radialGradient>',
        '<linearGradient id="shine" x1="0" y1="0" x2=".6" y2="1"><stop offset="0" stop-color="#fff"/><stop offset="1" stop-color="#fff" stop-opacity=".25"/></linearGradient>',
    ], [
        f'<circle id="outline" cx="56" cy="56" r="53" fill="{ink}"/>', f'<circle id="lip" cx="56" cy="59" r="46.5" fill="{lip}"/>',
        f'<path id="lip-light" d="M30 96C46 105 66 105 82 96" fill="none" stroke="{lip_light}" stroke-width="3" stroke-linecap="round" opacity=".8"/>',
        '<circle id="face-up" cx="56" cy="52" r="46" fill="url(#face)"/>',
        f'<circle id="rim-light" cx="56" cy="52" r="44" fill="none" stroke="{rim}" stroke-width="3" opacity=".7"/>',
        '<path id="gloss" d="M17 49C18 31 32 17 50 14C58 13 59 20 52 22C38 26 29 35 27 49C26 56 17 56 17 49Z" fill="url(#shine)"/>',
    ])


def ribbon(w):
    """Draws a ribbon with a height of 120. The middle of its text is at y = 51. The text must be at least 80 away from both ends."""
    write(f"ribbon_{w}", f"Ribbon behind a heading, {w} wide", w, 120, [
        '<linearGradient id="silk" x1="0" y1="0" x2="0" y2="1"><stop offset="0" stop-color="#c98af2"/><stop offset=".16" stop-color="#a55ae0"/><stop offset=".6" stop-color="#8236c0"/><stop offset="1" stop-color="#5d1f98"/></linearGradient>',
        '<linearGradient id="tail" x1="0" y1="0" x2="1" y2=".2"><stop offset="0" stop-color="#9a4cd2"/><stop offset=".6" stop-color="#6a28a6"/><stop offset="1" stop-color="#42126e"/></linearGradient>',
        '<linearGradient id="tail-far" x1="0" y1="0" x2="1" y2=".2"><stop offset="0" stop-color="#7a34b4"/><stop offset="1" stop-color="#3c1064"/></linearGradient>', FINE,
        '<g id="side"><path d="M6 38H92V108H6L26 73Z" stroke="#2c0a50" stroke-width="5" stroke-linejoin="round"/><path d="M17 46H84M17 100H84" stroke="#ffc93e" stroke-width="3" opacity=".9"/><path d="M58 92L92 108V92Z" fill="#2c0a50" stroke="#2c0a50" stroke-width="5" stroke-linejoin="round"/></g>',
    ], [
        '<use id="tail-left" href="#side" fill="url(#tail)"/>',
        f'<use id="tail-right" href="#side" fill="url(#tail-far)" transform="matrix(-1 0 0 1 {w} 0)"/>',
        '<g id="band">',
        f'  <path id="cast-shadow" d="M62 92H{w - 62}V100H62Z" fill="#1c0438" opacity=".45" filter="url(#fine)"/>',
        f'  <rect x="56" y="8" width="{w - 112}" height="86" rx="12" fill="url(#silk)" stroke="#2c0a50" stroke-width="5"/>',
        f'  <path id="trim" d="M61 19.5H{w - 61}M61 82.5H{w - 61}" stroke="#ffc93e" stroke-width="3.5"/>',
        f'  <path id="gloss" d="M66 13H{w - 66}" stroke="#f4dcff" stroke-width="3" stroke-linecap="round" opacity=".9"/>',
        f'  <path id="fold-shade" d="M61 11V91M{w - 61} 11V91" stroke="#2c0a50" stroke-width="7" opacity=".35" filter="url(#fine)"/>',
        '</g>',
    ])


def panel(w, h):
    """Draws a panel for the screen of a level: paper in a wooden frame, which is lighter than the frame of a dialog."""
    write(f"panel_{w}x{h}", f"Small panel, {w} x {h}", w, h, [
        '<linearGradient id="wood" x1="0" y1="0" x2="0" y2="1"><stop offset="0" stop-color="#f0b566"/><stop offset=".3" stop-color="#d08a44"/><stop offset=".7" stop-color="#c47c3a"/><stop offset="1" stop-color="#8a4a20"/></linearGradient>',
        f'<clipPath id="page"><rect x="15" y="15" width="{w - 30}" height="{h - 30}" rx="17"/></clipPath>',
        '<filter id="soft" x="-10%" y="-10%" width="120%" height="120%"><feGaussianBlur stdDeviation="3"/></filter>',
    ], [
        f'<rect id="outline" x="2" y="2" width="{w - 4}" height="{h - 4}" rx="29" fill="#4e2710"/>',
        f'<rect id="frame" x="5" y="5" width="{w - 10}" height="{h - 10}" rx="26" fill="url(#wood)"/>',
        f'<rect id="edge-light" x="7" y="7" width="{w - 14}" height="{h - 14}" rx="24" fill="none" stroke="#ffdc9a" stroke-width="2" opacity=".65"/>',
        f'<rect x="12" y="12" width="{w - 24}" height="{h - 24}" rx="20" fill="#5a2f14"/>',
        f'<rect id="paper" x="15" y="15" width="{w - 30}" height="{h - 30}" rx="17" fill="#fff2d2"/>',
        f'<g clip-path="url(#page)"><rect id="inner-shadow" x="13" y="12" width="{w - 24}" height="{h - 20}" rx="18" fill="none" stroke="#c98f4e" stroke-width="8" opacity=".75" filter="url(#soft)"/></g>',
    ])


def slide(h):
    """Draws a board that slides out from behind a round button, 126 wide. Its ends are round, so that the button can hide the lower end."""
    write(f"slide_{h}", f"Board of a slide-out panel, {h} high", 126, h, [
        '<linearGradient id="wood" x1="0" y1="0" x2="1" y2="0"><stop offset="0" stop-color="#f0b566"/><stop offset=".3" stop-color="#d08a44"/><stop offset=".7" stop-color="#c47c3a"/><stop offset="1" stop-color="#8a4a20"/></linearGradient>',
        f'<clipPath id="page"><rect x="13" y="13" width="100" height="{h - 26}" rx="50"/></clipPath>',
        '<filter id="soft" x="-20%" y="-10%" width="140%" height="120%"><feGaussianBlur stdDeviation="3"/></filter>',
    ], [
        f'<rect id="outline" x="1" y="1" width="124" height="{h - 2}" rx="62" fill="#4e2710"/>',
        f'<rect id="frame" x="4" y="4" width="118" height="{h - 8}" rx="59" fill="url(#wood)"/>',
        f'<rect id="edge-light" x="6" y="6" width="114" height="{h - 12}" rx="57" fill="none" stroke="#ffdc9a" stroke-width="2" opacity=".65"/>',
        f'<rect x="11" y="11" width="104" height="{h - 22}" rx="52" fill="#5a2f14"/>',
        f'<rect id="paper" x="13" y="13" width="100" height="{h - 26}" rx="50" fill="#fff2d2"/>',
        f'<g clip-path="url(#page)"><rect id="inner-shadow" x="11" y="10" width="106" height="{h - 18}" rx="52" fill="none" stroke="#c98f4e" stroke-width="8" opacity=".75" filter="url(#soft)"/></g>',
    ])


WHITE, RED, BLUE, GREEN, YELLOW = "#fffdf4", "#e4322c", "#2f5cc0", "#2a9a48", "#ffcc2a"
# The bands of each flag, from top to bottom ("rows") or from left to right ("columns"), each with its relative width.
FLAGS = {
    "ru": ("rows", ((WHITE, 1), (BLUE, 1), (RED, 1))),
    "de": ("rows", (("#3a2622", 1), (RED, 1), (YELLOW, 1))),
    "fr": ("columns", ((BLUE, 1), (WHITE, 1), (RED, 1))),
    "it": ("columns", ((GREEN, 1), (WHITE, 1), (RED, 1))),
    "es": ("rows", ((RED, 1), (YELLOW, 2), (RED, 1))),
    "pt": ("columns", ((GREEN, 2), (RED, 3))),
    "en": ("rows", ((BLUE, 1),)),
}
EMBLEMS = {
    "pt": f'<circle cx="32.8" cy="38" r="11" fill="{YELLOW}"/><path d="M27 32H38.6V39C38.6 43 35.6 45 32.8 46.4C30 45 27 43 27 39Z" fill="{WHITE}" stroke="{RED}" stroke-width="3"/>',
    "en": f'<path d="M6 6L70 70M70 6L6 70" stroke="{WHITE}" stroke-width="13"/><path d="M6 6L70 70M70 6L6 70" stroke="{RED}" stroke-width="5"/>'
          f'<path d="M38 0V76M0 38H76" stroke="{WHITE}" stroke-width="21"/><path d="M38 0V76M0 38H76" stroke="{RED}" stroke-width="12"/>',
}


def flag(language):
    """Draws a round flag for a language, 76 x 76."""
    along, bands = FLAGS[language]
    unit, at, body = 76 / sum(share for _, share in bands), 0, []
    for colour, share in bands:
        size = share * unit
        place = f'y="{at:.1f}" width="76" height="{size:.1f}"' if along == "rows" else f'x="{at:.1f}" width="{size:.1f}" height="76"'
        body.append(f'<rect {place} fill="{colour}"/>')
        at += size
    write(f"flag_{language}", f"Flag for the language {language}", 76, 76, [
        '<clipPath id="inside"><circle cx="38" cy="38" r="34"/></clipPath>',
        '<radialGradient id="shade" cx=".36" cy=".3" r=".75"><stop offset=".5" stop-color="#4e2710" stop-opacity="0"/><stop offset="1" stop-color="#4e2710" stop-opacity=".5"/></radialGradient>',
        '<linearGradient id="shine" x1="0" y1="0" x2=".6" y2="1"><stop offset="0" stop-color="#fff" stop-opacity=".9"/><stop offset="1" stop-color="#fff" stop-opacity=".15"/></linearGradient>',
    ], [
        '<circle id="outline" cx="38" cy="38" r="37" fill="#4e2710"/>',
        f'<g id="cloth" clip-path="url(#inside)">{"".join(body)}{EMBLEMS.get(language, "")}</g>',
        '<circle id="inner-shadow" cx="38" cy="38" r="34" fill="url(#shade)"/>',
        '<path id="gloss" d="M10 36C11 22 21 12 35 10C41 9 42 15 37 16C26 19 20 26 18 36C17 41 10 41 10 36Z" fill="url(#shine)"/>',
    ])


def progress(w):
    """Draws the three layers of a progress bar, each with a height of 56: trough, fill and glass. The game clips the width of the fill."""
    write(f"progress_trough_{w}", f"Progress bar, {w} wide: trough", w, 56, [
        '<linearGradient id="wood" x1="0" y1="0" x2="0" y2="1"><stop offset="0" stop-color="#f0b566"/><stop offset=".5" stop-color="#c47c3a"/><stop offset="1" stop-color="#8a4a20"/></linearGradient>', FINE,
        f'<clipPath id="tube"><rect x="12" y="12" width="{w - 24}" height="32" rx="16"/></clipPath>',
    ], [
        f'<rect id="outline" x="2" y="2" width="{w - 4}" height="52" rx="26" fill="#4e2710"/>',
        f'<rect id="frame" x="5" y="5" width="{w - 10}" height="46" rx="23" fill="url(#wood)"/>',
        f'<rect id="edge-light" x="7" y="7" width="{w - 14}" height="42" rx="21" fill="none" stroke="#ffdc9a" stroke-width="2" opacity=".6"/>',
        f'<rect x="10" y="10" width="{w - 20}" height="36" rx="18" fill="#4e2710"/>',
        f'<rect id="hollow" x="12" y="12" width="{w - 24}" height="32" rx="16" fill="#7a4a2a"/>',
        f'<g clip-path="url(#tube)"><rect id="inner-shadow" x="10" y="13" width="{w - 20}" height="44" rx="20" fill="none" stroke="#3c1e0a" stroke-width="9" opacity=".6" filter="url(#fine)"/></g>',
    ])
    write(f"progress_fill_{w}", f"Progress bar, {w} wide: fill at 100 %", w, 56, [
        '<linearGradient id="juice" x1="0" y1="0" x2="0" y2="1"><stop offset="0" stop-color="#fff07a"/><stop offset=".45" stop-color="#ffc526"/><stop offset="1" stop-color="#f08a10"/></linearGradient>',
    ], [
        f'<rect id="juice-edge" x="12" y="12" width="{w - 24}" height="32" rx="16" fill="#a85404"/>',
        f'<rect id="form" x="12" y="12" width="{w - 26}" height="32" rx="16" fill="url(#juice)"/>',
        '<g id="bubbles" fill="#fff6b0" opacity=".75">' + "".join(f'<circle cx="{x}" cy="{34 + x % 4}" r="{2 + x % 3 * .7:.1f}"/>' for x in range(46, w - 30, 59)) + "</g>",
    ])
    write(f"progress_glass_{w}", f"Progress bar, {w} wide: glass above the fill", w, 56, [
        '<linearGradient id="gloss" x1="0" y1="0" x2="0" y2="1"><stop offset="0" stop-color="#fff" stop-opacity=".8"/><stop offset="1" stop-color="#fff" stop-opacity=".1"/></linearGradient>',
    ], [f'<rect x="20" y="14.5" width="{w - 40}" height="9" rx="4.5" fill="url(#gloss)"/>'])


for colour in BUTTONS:
    for state in ("up", "over", "down"):
        round_button(colour, state)
        for width in (360,) if colour == "red" else (280, 360, 480):
            button(colour, width, state)
for width in (360, 640, 800):
    ribbon(width)
for size in ((320, 110), (256, 156), (324, 156), (460, 130), (360, 350), (720, 120), (860, 120)):
    panel(*size)
progress(800)
for height in (356, 468, 580, 692):
    slide(height)
for language in FLAGS:
    flag(language)
