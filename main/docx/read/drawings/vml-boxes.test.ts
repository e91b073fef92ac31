/*
 * Runs short VML fragments through vmlShapesOf and compares kind, size, place, flip and fill with
 * worked values. Each fragment is wrapped in a w:pict before parseFragment, since that is the
 * element the reader collects. Sizes are expected in px, offsets in EMU.
 */
import { expect, test } from 'vitest'
import type { BuildContext, SectionSettings } from '../../model'
import { parseFragment } from '../text/parse-fragment'
import { vmlShapesOf } from './vml-boxes'

/**
 * In twips: with a left margin of 1000, the left edge of the page lies at -1000 * TWIP.
 */
const SECTION = { pageWidth: 12_000, pageHeight: 16_000, marginLeft: 1000, marginRight: 1000, marginTop: 1000, marginBottom: 1000 }
const TWIP = 635
const PT = 12_700

test('older lines, ovals and groups stand where the drawing puts them', () => {
  const context = { mediaByRid: new Map<string, string>() } as BuildContext
  const shapes = (xml: string) =>
    vmlShapesOf(parseFragment(`<w:p><w:r><w:pict>${xml}</w:pict></w:r></w:p>`), context, SECTION as SectionSettings).map(
      ({ prst, widthPx, heightPx, offsetXEmu, offsetYEmu, flipH, fill }) => [
        prst,
        widthPx,
        heightPx,
        offsetXEmu,
        offsetYEmu,
        flipH ?? false,
        fill,
      ],
    )
  // The rule spans 450pt, which is 600 px. In the group 150pt over 2 units make 100 px a unit, so
  // the oval at 11, counted from 10, starts 75pt in; the left alignment cancels margin-left:5pt.
  for (const [xml, expected] of [
    // A rule below a letterhead.
    [
      '<v:line style="position:absolute;z-index:1" from="-9pt,12pt" to="441pt,12pt"/>',
      [['line', 600, 0, -9 * PT, 12 * PT, false, undefined]],
    ],
    // A group of 2 by 1 units, at the left edge of the page.
    [
      `<v:group style="position:absolute;margin-left:5pt;margin-top:3pt;width:150pt;height:75pt;mso-position-horizontal:left;mso-position-horizontal-relative:page" coordorigin="10,20" coordsize="2,1">
        <v:oval style="position:absolute;left:11;top:20;width:1;height:1" fillcolor="#abcdef [1]"/>
        <v:shape type="#_x0000_t32" style="position:absolute;left:10;top:20;width:2;height:1;flip:x"/>
      </v:group>`,
      [
        ['ellipse', 100, 100, 75 * PT - 1000 * TWIP, 3 * PT, false, 'abcdef'],
        ['line', 200, 100, -1000 * TWIP, 3 * PT, true, undefined],
      ],
    ],
    // In the line of the text, or with an outline of its own.
    ['<v:rect style="width:9pt;height:9pt"/><v:shape style="position:absolute" path="m0,0"/>', []],
  ] as const)
    expect(shapes(xml)).toEqual(expected)
})
