// The file that every new presentation begins as: one empty slide, and the least that readers accept around it.

import { ZipArchive } from '../../files/zip'
import { element } from '../../office-graphics/markup'
import { THEME_CONTENT_TYPE, contentTypesXml, newThemeXml, relationshipsXml, type NewRelationship } from '../../office-graphics/package'
import { BODY_PLACE, TITLE_PLACE, type LayoutPrompts } from './layouts/builtin-layouts'
import { PART_START, presentationType } from './parts'
import { BLANK_SLIDE_XML, COLOUR_MAP, PART_NAMESPACES, placeholderSpXml, slidePartXml } from './slides/new-slides'

/**
 * The keys have to match the paths that createBlankPptx writes, so a part that moves has to change
 * in both places.
 */
const CONTENT_TYPES = {
  'ppt/presentation.xml': presentationType('presentation.main'),
  'ppt/slideMasters/slideMaster1.xml': presentationType('slideMaster'),
  'ppt/slideLayouts/slideLayout1.xml': presentationType('slideLayout'),
  'ppt/slides/slide1.xml': presentationType('slide'),
  'ppt/theme/theme1.xml': THEME_CONTENT_TYPE,
}

const THEME = { eastAsianFont: 'Microsoft YaHei', colors: { accent1: 'C43E1C', accent5: '4472C4' } }

/** Layouts take their texts from here: titles are large, and lists have bullets that get smaller with each level. */
const letters = (size: number, family: string): string =>
  element(
    'a:defRPr',
    { sz: size * 100, kern: 1200 },
    '<a:solidFill><a:schemeClr val="tx1"/></a:solidFill>' +
      ['latin', 'ea', 'cs']
        .map(script => element(`a:${script}`, { typeface: `+${family}-${script === 'latin' ? 'lt' : script}` }))
        .join(''),
  )
/**
 * A title has no bullet and no space before it; the 40 points become a size of 4000, since sizes
 * count in hundredths of a point.
 */
const TITLE = element('a:lvl1pPr', { algn: 'l' }, `<a:spcBef><a:spcPct val="0"/></a:spcBef><a:buNone/>${letters(40, 'mj')}`)
/**
 * A quarter of an inch, at 914,400 EMU to the inch.
 */
const INDENT_EMU = 228_600
/**
 * The negative indent hangs the bullet one step left of its text. Level 0 has its text at 228,600
 * and its bullet at 0; level 1 has them at 685,800 and 457,200. Space before a paragraph is 10
 * points on the first level and 5 below it.
 */
const LEVELS = [28, 24, 20, 18, 18].map((size, level) =>
  element(
    `a:lvl${level + 1}pPr`,
    { marL: INDENT_EMU * (2 * level + 1), indent: -INDENT_EMU, algn: 'l' },
    `<a:spcBef><a:spcPts val="${level === 0 ? 1000 : 500}"/></a:spcBef><a:buFont typeface="Arial"/><a:buChar char="•"/>${letters(size, 'mn')}`,
  ),
)
/** The look of text in tables and in shapes. */
const PLAIN = element('a:lvl1pPr', { algn: 'l' }, letters(18, 'mn'))
/**
 * The order of the children is the one that the schema asks for. `rId1` is the master and `rId2`
 * the slide, which depends on the order of the relationships in createBlankPptx, as none of these
 * is given an id there. The page is 13.333 by 7.5 inches, which is 16:9.
 */
const PRESENTATION = element(
  'p:presentation',
  PART_NAMESPACES,
  '<p:sldMasterIdLst><p:sldMasterId id="2147483648" r:id="rId1"/></p:sldMasterIdLst>' +
    '<p:sldIdLst><p:sldId id="256" r:id="rId2"/></p:sldIdLst><p:sldSz cx="12192000" cy="6858000"/><p:notesSz cx="6858000" cy="9144000"/>' +
    element('p:defaultTextStyle', {}, PLAIN),
)
/** Slides take theirs from here, so it follows the theme. */
const BACKGROUND = '<p:bg><p:bgPr><a:solidFill><a:schemeClr val="bg1"/></a:solidFill><a:effectLst/></p:bgPr></p:bg>'
/** Other programs find the look of a layout's texts through these. */
const placeholders = (prompts?: LayoutPrompts): string =>
  placeholderSpXml({ ...TITLE_PLACE, hint: '' }, 2, { anchor: 'ctr', prompt: prompts?.title }) +
  placeholderSpXml({ ...BODY_PLACE, hint: '' }, 3, { prompt: prompts?.text })
/**
 * These parts come after the shapes of the master, in the order of the schema: colour map,
 * layouts, text styles. The layout's id is one above that of the master in the presentation,
 * because masters and layouts may not share an id. `rId1` is the layout, so it has to stay first
 * among the master's relationships.
 */
const MASTER_END =
  COLOUR_MAP +
  '<p:sldLayoutIdLst><p:sldLayoutId id="2147483649" r:id="rId1"/></p:sldLayoutIdLst>' +
  element(
    'p:txStyles',
    {},
    element('p:titleStyle', {}, TITLE) + element('p:bodyStyle', {}, LEVELS.join('')) + element('p:otherStyle', {}, PLAIN),
  )

/** `prompts` stand in its master for what is not written yet. */
export function createBlankPptx(prompts?: LayoutPrompts): Promise<Uint8Array> {
  const zip = new ZipArchive()
  // Targets are relative to the folder of the part that owns the list: the presentation reaches
  // the master without `../`, while slide, layout and master first have to leave their own
  // folders. Layout and master name each other, and only the master leads to the theme.
  const parts: [path: string, xml: string][] = [
    ['[Content_Types].xml', PART_START + contentTypesXml(CONTENT_TYPES)],
    ['_rels/.rels', rels({ kind: 'officeDocument', target: 'ppt/presentation.xml' })],
    ['ppt/presentation.xml', PART_START + PRESENTATION],
    [
      'ppt/_rels/presentation.xml.rels',
      rels({ kind: 'slideMaster', target: 'slideMasters/slideMaster1.xml' }, { kind: 'slide', target: 'slides/slide1.xml' }),
    ],
    ['ppt/slides/slide1.xml', BLANK_SLIDE_XML],
    ['ppt/slides/_rels/slide1.xml.rels', rels({ kind: 'slideLayout', target: '../slideLayouts/slideLayout1.xml' })],
    ['ppt/slideLayouts/slideLayout1.xml', slidePartXml('p:sldLayout', { attributes: { type: 'blank' }, name: 'Blank' })],
    ['ppt/slideLayouts/_rels/slideLayout1.xml.rels', rels({ kind: 'slideMaster', target: '../slideMasters/slideMaster1.xml' })],
    [
      'ppt/slideMasters/slideMaster1.xml',
      slidePartXml('p:sldMaster', { background: BACKGROUND, shapes: placeholders(prompts), end: MASTER_END }),
    ],
    [
      'ppt/slideMasters/_rels/slideMaster1.xml.rels',
      rels({ kind: 'slideLayout', target: '../slideLayouts/slideLayout1.xml' }, { kind: 'theme', target: '../theme/theme1.xml' }),
    ],
    ['ppt/theme/theme1.xml', newThemeXml(THEME)],
  ]
  for (const [path, xml] of parts) zip.set(path, xml)
  return zip.write()
}

/**
 * Callers pass no ids, so the order of the arguments matters wherever XML names `rId1` or `rId2`.
 */
function rels(...relationships: NewRelationship[]): string {
  return PART_START + relationshipsXml(relationships)
}
