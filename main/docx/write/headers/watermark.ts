// The watermark of a header: a large pale text behind the page, drawn by a shape in a run.

import { watermarkSize } from '../../../office-graphics/geometry'
import { element } from '../../../office-graphics/markup'

/** Guides of the shape type that bends text along a path; every reader of such shapes expects them like this. */
const FORMULAS = [
  'sum #0 0 10800',
  'prod #0 2 1',
  'sum 21600 0 @1',
  'sum 0 0 @2',
  'sum 21600 0 @3',
  'if @0 @3 0',
  'if @0 21600 @1',
  'if @0 0 @2',
  'if @0 @4 21600',
  'mid @5 @6',
  'mid @8 @5',
  'mid @7 @8',
  'mid @6 @7',
  'sum @6 0 @5',
]
const SHAPE_TYPE = element(
  'v:shapetype',
  { id: '_x0000_t136', coordsize: '21600,21600', 'o:spt': '136', adj: '10800', path: 'm@7,l@8,m@5,21600l@6,21600e' },
  element('v:formulas', {}, FORMULAS.map(eqn => element('v:f', { eqn })).join('')) +
    element('v:path', {
      textpathok: 't',
      'o:connecttype': 'custom',
      'o:connectlocs': '@9,0;@10,10800;@11,21600;@12,10800',
      'o:connectangles': '270,180,90,0',
    }) +
    '<v:textpath on="t" fitshape="t"/>' +
    element('v:handles', {}, element('v:h', { position: '#0,bottomRight', xrange: '6629,14971' })) +
    element('o:lock', { 'v:ext': 'edit', text: 't', shapetype: 't' }),
)

/** Turned by 315 degrees in the middle of the page's text area, behind the text. */
const SHAPE_STYLE = [
  'position:absolute',
  'left:0',
  'text-align:left',
  'margin-left:0',
  'margin-top:0',
  'rotation:315',
  'z-index:-251656192',
  'mso-position-horizontal:center',
  'mso-position-horizontal-relative:margin',
  'mso-position-vertical:center',
  'mso-position-vertical-relative:margin',
].join(';')

export function watermarkParagraphXml(text: string): string {
  const { widthPt, heightPt } = watermarkSize(text)
  const shape = element(
    'v:shape',
    {
      id: 'PowerPlusWaterMarkObject1',
      'o:spid': '_x0000_s2049',
      type: '#_x0000_t136',
      style: `${SHAPE_STYLE};width:${widthPt}pt;height:${heightPt}pt`,
      'o:allowincell': 'f',
      fillcolor: 'silver',
      stroked: 'f',
    },
    '<v:fill opacity=".5"/>' + element('v:textpath', { style: 'font-family:"DengXian";font-size:1pt', string: text }),
  )
  return `<w:p><w:pPr><w:jc w:val="center"/></w:pPr><w:r><w:pict>${SHAPE_TYPE}${shape}</w:pict></w:r></w:p>`
}
