"""Cuts the two fonts here out of the full ones: run again only to change the characters they hold.

Needs Debian's fonts-noto-cjk and python3-fonttools:  /usr/bin/python3 demo-server/fonts/cut.py
"""
from pathlib import Path

from fontTools import subset
from fontTools.ttLib import TTCollection

SOURCE = '/usr/share/fonts/opentype/noto/NotoSansCJK-{}.ttc'
HERE = Path(__file__).parent


def gb2312():
    """The 6,763 common characters with the standard's punctuation, numerals and Greek letters."""
    for row in [*range(1, 4), 6, *range(16, 88)]:
        for cell in range(1, 95):
            try:
                yield bytes([row + 0xA0, cell + 0xA0]).decode('gb2312')
            except UnicodeDecodeError:
                pass


text = set(gb2312())
text.update(map(chr, range(0x20, 0x7F)))  # ASCII
text.update(map(chr, range(0xA0, 0x180)))  # Latin letters of Europe
text.update('–—‘’“”•…‰€™−×÷±≤≥≠≈√∑←↑→↓⇒▲▼△▽■□●○◆◇★☆✓✔✗①②③④⑤⑥⑦⑧⑨⑩㎡㎥㎏℃Ω￥瞭喆堃玥珺昇晞湉淼')

options = subset.Options()
options.layout_features = ['kern']
options.name_IDs = [0, 1, 2, 4, 6, 13, 14]
options.hinting = False
options.notdef_outline = True

for weight in ['Regular', 'Bold']:
    faces = TTCollection(SOURCE.format(weight)).fonts
    font = next(face for face in faces if face['name'].getDebugName(1) == 'Noto Sans CJK SC')
    cutter = subset.Subsetter(options)
    cutter.populate(text=''.join(text))
    cutter.subset(font)
    target = HERE / f'NotoSansSC-{weight}.otf'
    font.save(target)
    print(f'{target.name}: {len(text)} characters, {target.stat().st_size / 1e6:.1f} MB')
