// Small, complete presentations for tests: a case shows only the XML that matters.

import { ZipArchive } from '../../main/files/zip'
import { contentTypesXml, relationshipsXml, type NewRelationship } from '../../main/office-graphics/package'

/**
 * slideXml and presentationXml put this into their root elements, so the XML of a case can use the
 * prefixes a, r, p and mc without declaring them. Another prefix has to be declared through
 * `attributes`.
 */
export const SLIDE_NAMESPACES = [
  'xmlns:a="http://schemas.openxmlformats.org/drawingml/2006/main"',
  'xmlns:r="http://schemas.openxmlformats.org/officeDocument/2006/relationships"',
  'xmlns:p="http://schemas.openxmlformats.org/presentationml/2006/main"',
  'xmlns:mc="http://schemas.openxmlformats.org/markup-compatibility/2006"',
].join(' ')

const TYPE = 'application/vnd.openxmlformats-officedocument.presentationml'
/**
 * The tree's own group takes id 1, which is why shapes start at 2 by default.
 */
const TREE = '<p:nvGrpSpPr><p:cNvPr id="1" name=""/><p:cNvGrpSpPr/><p:nvPr/></p:nvGrpSpPr><p:grpSpPr/>'
/**
 * Maps the names that slides use to the slots of the theme: with THEME, bg1 becomes lt1 and so
 * FFFFFF, and tx1 becomes dk1 and so 111111.
 */
const CLR_MAP =
  '<p:clrMap bg1="lt1" tx1="dk1" bg2="lt2" tx2="dk2" accent1="accent1" accent2="accent2" accent3="accent3" accent4="accent4" ' +
  'accent5="accent5" accent6="accent6" hlink="hlink" folHlink="folHlink"/>'

/**
 * Slides, layouts and masters share this form. Its strings go into the XML as they are, so the
 * caller escapes special characters.
 */
export interface TestSlide {
  shapes?: string
  /** What stands before the shape tree. */
  background?: string
  /** Attributes of the root. */
  attributes?: string
  /** What stands behind `p:cSld`. */
  end?: string
  /** Beside the one to the layout, which is rId1. */
  rels?: readonly NewRelationship[]
}

export interface TestDeck {
  /** A text stands for the shapes of a slide. */
  slides?: readonly (string | TestSlide)[]
  layout?: TestSlide
  /** Its colour map comes first in `end`, unless that brings one. */
  master?: TestSlide
  /**
   * The whole XML of the theme's part, not a piece of it.
   */
  theme?: string
  /** Other parts, or others in place of these. */
  parts?: Readonly<Record<string, string | Uint8Array>>
  /**
   * Content types by the part's path without a leading slash, needed for what `parts` adds beside
   * png pictures. They come last and so win over the types set here.
   */
  types?: Readonly<Record<string, string>>
}

/**
 * Collects the package as a map from path to content and zips it at the end. There is one master
 * with one layout and one theme, and the slides made from `slides` all hang on that layout.
 * Without slides the presentation is still written, with an empty list.
 */
export async function pptxBytes({
  slides = [],
  layout = {},
  master = {},
  theme = THEME,
  parts = {},
  types = {},
}: TestDeck): Promise<Uint8Array> {
  // Paths are relative to the ppt folder and count from 1, so the first slide is
  // `slides/slide1.xml`. The content types, the relationships and the parts below take them from
  // here, which keeps the three in step.
  const list = slides.map((slide, index) => ({
    ...(typeof slide === 'string' ? { shapes: slide } : slide),
    path: `slides/slide${index + 1}.xml`,
  }))
  // The map has to stand directly behind `p:cSld`, so it goes before whatever else `end` holds. A
  // second map would break the schema, hence the check.
  const masterEnd = master.end?.includes('<p:clrMap') ? master.end : CLR_MAP + (master.end ?? '')
  const texts: Record<string, string | Uint8Array> = {
    '[Content_Types].xml': contentTypesXml(
      {
        'ppt/presentation.xml': `${TYPE}.presentation.main+xml`,
        'ppt/slideMasters/slideMaster1.xml': `${TYPE}.slideMaster+xml`,
        'ppt/slideLayouts/slideLayout1.xml': `${TYPE}.slideLayout+xml`,
        'ppt/theme/theme1.xml': 'application/vnd.openxmlformats-officedocument.theme+xml',
        ...Object.fromEntries(list.map(({ path }) => [`ppt/${path}`, `${TYPE}.slide+xml`])),
        ...types,
      },
      { png: 'image/png' },
    ),
    '_rels/.rels': relationshipsXml([{ kind: 'officeDocument', target: 'ppt/presentation.xml' }]),
    'ppt/presentation.xml': presentationXml(list.length),
    'ppt/_rels/presentation.xml.rels': relationshipsXml([
      { kind: 'slideMaster', target: 'slideMasters/slideMaster1.xml' },
      ...list.map(({ path }) => ({ kind: 'slide', target: path })),
    ]),
    'ppt/theme/theme1.xml': theme,
    'ppt/slideMasters/slideMaster1.xml': slideXml('sldMaster', { ...master, end: masterEnd }),
    'ppt/slideMasters/_rels/slideMaster1.xml.rels': relationshipsXml([
      { kind: 'slideLayout', target: '../slideLayouts/slideLayout1.xml' },
      { kind: 'theme', target: '../theme/theme1.xml' },
      ...(master.rels ?? []),
    ]),
    'ppt/slideLayouts/slideLayout1.xml': slideXml('sldLayout', layout),
    'ppt/slideLayouts/_rels/slideLayout1.xml.rels': relationshipsXml([
      { kind: 'slideMaster', target: '../slideMasters/slideMaster1.xml' },
      ...(layout.rels ?? []),
    ]),
  }
  for (const { path, ...slide } of list) {
    texts[`ppt/${path}`] = slideXml('sld', slide)
    // For `slides/slide1.xml` this gives `ppt/slides/_rels/slide1.xml.rels`. The layout stays
    // first, because the ids that a case writes into its shapes count on that.
    texts[`ppt/slides/_rels/${path.split('/')[1]}.rels`] = relationshipsXml([
      { kind: 'slideLayout', target: '../slideLayouts/slideLayout1.xml' },
      ...(slide.rels ?? []),
    ])
  }
  const zip = new ZipArchive()
  // Spreading `parts` last lets a case replace a generated part under the same path. It cannot
  // leave one out.
  for (const [path, content] of Object.entries({ ...texts, ...parts })) zip.set(path, content)
  return zip.write()
}

/** `root` is "sld", "sldLayout" or "sldMaster". */
export function slideXml(root: string, { shapes = '', background = '', attributes = '', end = '' }: TestSlide): string {
  const tree = `<p:cSld>${background}<p:spTree>${TREE}${shapes}</p:spTree></p:cSld>`
  // Empty `attributes` yield an empty string here, so no stray blank is left before the bracket.
  return `<p:${root} ${SLIDE_NAMESPACES}${attributes && ` ${attributes}`}>${tree}${end}</p:${root}>`
}

export interface TestShape {
  id?: number
  /** Attributes of the placeholder, such as `type="title"`. */
  placeholder?: string
  /**
   * What stands inside `p:spPr`, without the element itself.
   */
  spPr?: string
  style?: string
  /** Paragraphs, with the body's properties before them where they matter. */
  text?: string
}

export function shapeXml({ id = 2, placeholder, spPr = '', style = '', text }: TestShape): string {
  // Only undefined makes a plain shape: an empty string still writes `p:ph`, a placeholder without
  // attributes.
  const nvPr = placeholder === undefined ? '<p:nvPr/>' : `<p:nvPr><p:ph ${placeholder}/></p:nvPr>`
  // Without `text` the shape has no text body, whereas an empty string gives a body with
  // properties only. Properties are recognised at the very beginning of the text, and added when
  // they are not there.
  const body = text === undefined ? '' : `<p:txBody>${text.startsWith('<a:bodyPr') ? '' : '<a:bodyPr/>'}${text}</p:txBody>`
  const nonVisual = `<p:nvSpPr><p:cNvPr id="${id}" name="Shape ${id}"/><p:cNvSpPr/>${nvPr}</p:nvSpPr>`
  return `<p:sp>${nonVisual}<p:spPr>${spPr}</p:spPr>${style && `<p:style>${style}</p:style>`}${body}</p:sp>`
}

function presentationXml(slideCount: number): string {
  // Slide ids may not be below 256. The master holds rId1, so the first slide gets 256 and rId2,
  // the second 257 and rId3. This has to follow the order of the presentation's relationships in
  // pptxBytes.
  const slides = Array.from({ length: slideCount }, (_, index) => `<p:sldId id="${256 + index}" r:id="rId${index + 2}"/>`)
  // Sizes are in EMU, 12,700 to a point: the slide measures 960 by 540 points.
  return (
    `<p:presentation ${SLIDE_NAMESPACES}><p:sldMasterIdLst><p:sldMasterId id="2147483648" r:id="rId1"/></p:sldMasterIdLst>` +
    `<p:sldIdLst>${slides.join('')}</p:sldIdLst><p:sldSz cx="12192000" cy="6858000"/><p:notesSz cx="6858000" cy="9144000"/></p:presentation>`
  )
}

/**
 * The order counts, since THEME writes the slots as they stand here and the schema fixes their
 * sequence. No two values are equal, so a colour tells its slot.
 */
const COLORS = Object.entries({
  dk1: '111111',
  lt1: 'FFFFFF',
  dk2: '222222',
  lt2: 'EEEEEE',
  accent1: '4472C4',
  accent2: 'ED7D31',
  accent3: 'A5A5A5',
  accent4: 'FFC000',
  accent5: '5B9BD5',
  accent6: '70AD47',
  hlink: '0563C1',
  folHlink: '954F72',
})

/**
 * `phClr` stands for the colour that a shape's style reference brings along.
 */
const PLACEHOLDER_FILL = '<a:solidFill><a:schemeClr val="phClr"/></a:solidFill>'
const EFFECT = '<a:effectStyle><a:effectLst/></a:effectStyle>'

/**
 * The lists hold three entries because style references count from 1 to 3. A line reference with
 * index 2 takes 12,700, which is one point. The fonts "Head" and "Text" show whether a heading or
 * body font was chosen.
 */
export const THEME =
  '<a:theme xmlns:a="http://schemas.openxmlformats.org/drawingml/2006/main" name="Test"><a:themeElements><a:clrScheme name="Test">' +
  COLORS.map(([slot, value]) => `<a:${slot}><a:srgbClr val="${value}"/></a:${slot}>`).join('') +
  '</a:clrScheme><a:fontScheme name="Test">' +
  '<a:majorFont><a:latin typeface="Head"/><a:ea typeface=""/><a:cs typeface=""/></a:majorFont>' +
  '<a:minorFont><a:latin typeface="Text"/><a:ea typeface=""/><a:cs typeface=""/></a:minorFont></a:fontScheme><a:fmtScheme name="Test">' +
  `<a:fillStyleLst>${PLACEHOLDER_FILL.repeat(3)}</a:fillStyleLst>` +
  `<a:lnStyleLst>${[6350, 12_700, 19_050].map(width => `<a:ln w="${width}">${PLACEHOLDER_FILL}</a:ln>`).join('')}</a:lnStyleLst>` +
  `<a:effectStyleLst>${EFFECT.repeat(3)}</a:effectStyleLst><a:bgFillStyleLst>${PLACEHOLDER_FILL.repeat(3)}</a:bgFillStyleLst>` +
  '</a:fmtScheme></a:themeElements></a:theme>'
