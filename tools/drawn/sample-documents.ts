// Word documents that hold what the documents of the corpus lack, each of another kind.

import { ZipArchive } from '../../main/files/zip'

/**
 * Long enough to wrap over several lines. It has to begin with a T: the sample of paragraphs cuts
 * off the first letter and sets it as a drop cap in a frame of its own.
 */
const CLAUSE =
  'The Supplier shall deliver the Goods to the place named in the Order, free of any charge, lien or other right of a third party, and shall bear the risk of their loss until the Customer has received them in writing.'

/**
 * The text goes into the markup as it is, so callers must escape it themselves, as the letterhead
 * does with its ampersand. The space attribute keeps blanks at the ends, such as those around "of"
 * in the footer, which Word would otherwise drop.
 */
const run = (text: string, rPr = ''): string => `<w:r><w:rPr>${rPr}</w:rPr><w:t xml:space="preserve">${text}</w:t></w:r>`
/**
 * Content that begins with an angle bracket is taken as finished runs; anything else is wrapped in
 * a single run. Empty content therefore still gives a paragraph, which the samples use as a spacer
 * between tables or to carry the properties of a section.
 */
const para = (content: string, pPr = ''): string => `<w:p><w:pPr>${pPr}</w:pPr>${content.startsWith('<') ? content : run(content)}</w:p>`
/**
 * The order of the parts matters: begin, instruction, separator, result, end. The result is what a
 * program shows until it works the field out itself, so a page count that nobody updates stays at
 * the 1 given here.
 */
const field = (code: string, result: string): string =>
  `<w:r><w:fldChar w:fldCharType="begin"/></w:r><w:r><w:instrText xml:space="preserve"> ${code} </w:instrText></w:r><w:r><w:fldChar w:fldCharType="separate"/></w:r>${run(result)}<w:r><w:fldChar w:fldCharType="end"/></w:r>`
/**
 * The id has to match a note of the same kind in the part for footnotes or endnotes. Footnotes and
 * endnotes count apart, so both may have an id 1.
 */
const noteMark = (kind: string, id: number): string =>
  `<w:r><w:rPr><w:vertAlign w:val="superscript"/></w:rPr><w:${kind}Reference w:id="${id}"/></w:r>`
/**
 * The mark inside the note repeats its number, and the text follows after a blank in 9 points, as
 * sizes are in half points. Ids of real notes start at 1, because the separators from `rules` take
 * -1 and 0.
 */
const note = (kind: string, id: number, text: string): string =>
  `<w:${kind} w:id="${id}">${para(`<w:r><w:rPr><w:vertAlign w:val="superscript"/></w:rPr><w:${kind}Ref/></w:r>${run(` ${text}`, '<w:sz w:val="18"/>')}`, '<w:spacing w:after="0"/>')}</w:${kind}>`

interface ShapePlace {
  /**
   * From the left edge of the column, not of the page.
   */
  x: number
  /**
   * From the top of the paragraph that holds the anchor, so the shape moves along with it.
   */
  y: number
  /**
   * The complete wrapping element as markup, for instance wp:wrapNone. It is put between the
   * extent and the properties of the drawing, where the schema expects it.
   */
  wrap: string
  /**
   * Becomes one centred paragraph. Without it the shape gets no text box at all.
   */
  text?: string
  /** In degrees. */
  turn?: number
  /**
   * Puts the shape under the text. The sample that sets this also wraps with wp:wrapNone, since
   * any other wrapping would push the lines away from the shape.
   */
  isBehind?: boolean
}

/** Lengths are EMU, from the corner of its paragraph. */
const shape = (preset: string, width: number, height: number, { x, y, wrap, text, turn = 0, isBehind = false }: ShapePlace): string =>
  `<w:r><w:drawing><wp:anchor distT="0" distB="0" distL="114300" distR="114300" simplePos="0" relativeHeight="2" behindDoc="${isBehind ? 1 : 0}" locked="0" layoutInCell="1" allowOverlap="1"><wp:simplePos x="0" y="0"/><wp:positionH relativeFrom="column"><wp:posOffset>${x}</wp:posOffset></wp:positionH><wp:positionV relativeFrom="paragraph"><wp:posOffset>${y}</wp:posOffset></wp:positionV><wp:extent cx="${width}" cy="${height}"/>${wrap}<wp:docPr id="${x + y + width}" name="${preset}"/><a:graphic><a:graphicData uri="http://schemas.microsoft.com/office/word/2010/wordprocessingShape"><wps:wsp><wps:cNvSpPr/><wps:spPr><a:xfrm rot="${turn * 60_000}"><a:off x="0" y="0"/><a:ext cx="${width}" cy="${height}"/></a:xfrm><a:prstGeom prst="${preset}"><a:avLst/></a:prstGeom><a:solidFill><a:srgbClr val="DEEBF7"/></a:solidFill><a:ln w="12700"><a:solidFill><a:srgbClr val="2F5496"/></a:solidFill><a:prstDash val="dash"/></a:ln></wps:spPr>${text ? `<wps:txbx><w:txbxContent>${para(text, '<w:jc w:val="center"/>')}</w:txbxContent></wps:txbx>` : ''}<wps:bodyPr anchor="ctr"/></wps:wsp></a:graphicData></a:graphic></wp:anchor></w:drawing></w:r>`
/** `head` stands before the page's size, `tail` behind its margins. */
const section = (head = '', tail = '', gutter = 0): string =>
  `<w:sectPr>${head}<w:pgSz w:w="11906" w:h="16838"/><w:pgMar w:top="1440" w:right="1440" w:bottom="1440" w:left="1440" w:header="708" w:footer="708" w:gutter="${gutter}"/>${tail}</w:sectPr>`
/**
 * Markup stands as it is and has to be whole paragraphs, not bare runs, because a cell holds
 * blocks. Plain text is wrapped, and empty text gives an empty paragraph: Word needs at least one
 * in every cell, even in one that only continues a vertical merge.
 */
const cell = (content: string, tcPr = ''): string =>
  `<w:tc><w:tcPr>${tcPr}</w:tcPr>${content.startsWith('<w:') ? content : para(content)}</w:tc>`
/**
 * The properties must precede the cells. One sample gives a height here, to leave room for text at
 * the top and the bottom of a row.
 */
const row = (cells: string, trPr = ''): string => `<w:tr><w:trPr>${trPr}</w:trPr>${cells}</w:tr>`
/**
 * Widths are in twentieths of a point, and the cells state none of their own, so the grid alone
 * gives them. They should add up to the table's width: 2600, 1800 and 1800 make the 6200 of the
 * first table, and 700, 4000 and 4326 make 9026, the page's 11906 less two margins of 1440.
 */
const table = (widths: readonly number[], rows: string, tblPr: string): string =>
  `<w:tbl><w:tblPr>${tblPr}</w:tblPr><w:tblGrid>${widths.map(width => `<w:gridCol w:w="${width}"/>`).join('')}</w:tblGrid>${rows}</w:tbl>`
/**
 * One border element for each name in the list. Sizes are in eighths of a point, so 4 is half a
 * point and 24 is three points. The cover page replaces the space attribute in the result by its
 * exact spelling, so a change of that attribute here has to be made there too.
 */
const lines = (names: string, val: string, size: number, color = 'auto'): string =>
  names
    .split(' ')
    .map(name => `<w:${name} w:val="${val}" w:sz="${size}" w:space="1" w:color="${color}"/>`)
    .join('')

/**
 * Sizes are in half points, so 22 is 11 points, and a line of 259 is 259/240, about 1.08 lines.
 * The three headings take levels 0 to 2 of list 1, and NUMBERING names these styles in return, so
 * the ids have to agree on both sides. The conditional formats of Banded, such as the dark first
 * row, show only where a table's tblLook asks for them.
 */
const STYLES = `<w:docDefaults><w:rPrDefault><w:rPr><w:rFonts w:ascii="Calibri" w:hAnsi="Calibri" w:eastAsia="Calibri" w:cs="Arial"/><w:sz w:val="22"/><w:szCs w:val="22"/><w:lang w:val="en-GB"/></w:rPr></w:rPrDefault>
<w:pPrDefault><w:pPr><w:spacing w:after="160" w:line="259" w:lineRule="auto"/></w:pPr></w:pPrDefault></w:docDefaults>
<w:style w:type="paragraph" w:default="1" w:styleId="Normal"><w:name w:val="Normal"/></w:style>
<w:style w:type="paragraph" w:styleId="Heading1"><w:name w:val="heading 1"/><w:basedOn w:val="Normal"/><w:pPr><w:keepNext/><w:numPr><w:numId w:val="1"/></w:numPr><w:spacing w:before="240" w:after="120"/><w:outlineLvl w:val="0"/></w:pPr><w:rPr><w:b/><w:caps/><w:color w:val="2F5496" w:themeColor="accent1" w:themeShade="BF"/><w:sz w:val="26"/></w:rPr></w:style>
<w:style w:type="paragraph" w:styleId="Heading2"><w:name w:val="heading 2"/><w:basedOn w:val="Normal"/><w:pPr><w:numPr><w:ilvl w:val="1"/><w:numId w:val="1"/></w:numPr><w:outlineLvl w:val="1"/></w:pPr></w:style>
<w:style w:type="paragraph" w:styleId="Heading3"><w:name w:val="heading 3"/><w:basedOn w:val="Normal"/><w:pPr><w:numPr><w:ilvl w:val="2"/><w:numId w:val="1"/></w:numPr><w:outlineLvl w:val="2"/></w:pPr></w:style>
<w:style w:type="table" w:default="1" w:styleId="TableNormal"><w:name w:val="Normal Table"/><w:tblPr><w:tblCellMar><w:left w:w="108" w:type="dxa"/><w:right w:w="108" w:type="dxa"/></w:tblCellMar></w:tblPr></w:style>
<w:style w:type="table" w:styleId="Banded"><w:name w:val="Banded"/><w:basedOn w:val="TableNormal"/><w:pPr><w:spacing w:after="0" w:line="240" w:lineRule="auto"/></w:pPr><w:tblPr><w:tblStyleRowBandSize w:val="1"/><w:tblBorders>${lines('top bottom insideH', 'single', 4, '8EAADB')}</w:tblBorders></w:tblPr>
<w:tblStylePr w:type="firstRow"><w:rPr><w:b/><w:color w:val="FFFFFF"/></w:rPr><w:tcPr><w:shd w:val="clear" w:fill="4472C4"/></w:tcPr></w:tblStylePr><w:tblStylePr w:type="lastRow"><w:rPr><w:b/></w:rPr><w:tcPr><w:tcBorders>${lines('top', 'double', 4, '4472C4')}</w:tcBorders></w:tcPr></w:tblStylePr>
<w:tblStylePr w:type="firstCol"><w:rPr><w:b/></w:rPr></w:tblStylePr><w:tblStylePr w:type="band1Horz"><w:tcPr><w:shd w:val="clear" w:fill="D9E2F3"/></w:tcPr></w:tblStylePr></w:style>`

/**
 * The number format, the text, the alignment, then the left indent and that of the first line, in
 * twentieths of a point. In the text, %1 stands for the number of the first level, %2 for that of
 * the second and so on. The place in the list is the level.
 */
const LEVELS = [
  ['upperRoman', 'Article %1.', 'left', 0, 0],
  ['decimalZero', 'Section %1.%2', 'left', 0, 720],
  ['lowerLetter', '(%3)', 'left', 720, 1440],
] as const
/**
 * The index gives both the level and its heading style: level 0 belongs to Heading1. The second
 * level is marked isLgl, which shows the upper number in Arabic digits, so clauses of the second
 * article begin with "Section 2." although the article itself is "Article II.". A blank follows
 * the article's number and a tab the others. The list with id 1, which the styles refer to, points
 * to this definition with id 0.
 */
const NUMBERING = `<w:abstractNum w:abstractNumId="0"><w:multiLevelType w:val="multilevel"/>${LEVELS.map(
  ([format, text, align, left, first], level) =>
    `<w:lvl w:ilvl="${level}"><w:start w:val="1"/><w:numFmt w:val="${format}"/><w:pStyle w:val="Heading${level + 1}"/>${level === 1 ? '<w:isLgl/>' : ''}<w:suff w:val="${level === 0 ? 'space' : 'tab'}"/><w:lvlText w:val="${text}"/><w:lvlJc w:val="${align}"/><w:pPr><w:ind w:left="${left}" w:firstLine="${first}"/></w:pPr></w:lvl>`,
).join('')}</w:abstractNum><w:num w:numId="1"><w:abstractNumId w:val="0"/></w:num>`

/**
 * The stem of the content types. Each part adds its name from PARTS, as in ".styles+xml", so those
 * names cannot be chosen freely.
 */
const TYPE = 'application/vnd.openxmlformats-officedocument.wordprocessingml'
/**
 * Serves twice: as the namespace behind the r prefix, which references to headers and footers
 * need, and as the stem of the relationship types.
 */
const RELATION = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships'
/**
 * The namespace of the relationship files themselves. It differs from the one above, which names
 * what a relationship leads to.
 */
const RELATIONS = 'http://schemas.openxmlformats.org/package/2006/relationships'
/**
 * Declared on the root of every part, since markup from the helpers may land in any of them: the
 * letter's header, for one, holds a watermark that needs v and o. A prefix that is not declared
 * would make the part malformed.
 */
const NAMESPACES = [
  'xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main"',
  `xmlns:r="${RELATION}"`,
  'xmlns:a="http://schemas.openxmlformats.org/drawingml/2006/main"',
  'xmlns:wp="http://schemas.openxmlformats.org/drawingml/2006/wordprocessingDrawing"',
  'xmlns:wps="http://schemas.microsoft.com/office/word/2010/wordprocessingShape"',
  'xmlns:v="urn:schemas-microsoft-com:vml"',
  'xmlns:o="urn:schemas-microsoft-com:office:office"',
].join(' ')
/**
 * Without this setting, Word lays a document out by the rules of an older version, in
 * compatibility mode.
 */
const MODE =
  '<w:compat><w:compatSetting w:name="compatibilityMode" w:uri="http://schemas.microsoft.com/office/word" w:val="15"/></w:compat>'
/** Above the notes. */
const rules = (name: string): string =>
  ['separator', 'continuationSeparator']
    .map((kind, id) => `<w:${name} w:type="${kind}" w:id="${id - 1}"><w:p><w:r><w:${kind}/></w:r></w:p></w:${name}>`)
    .join('')
/** Every document has all of them; what a sample says comes first. */
const PARTS = {
  styles: { id: 'rId1', root: 'styles', usual: STYLES },
  numbering: { id: 'rId2', root: 'numbering', usual: NUMBERING },
  settings: { id: 'rId3', root: 'settings', usual: MODE },
  header: { id: 'rId4', root: 'hdr', usual: '' },
  footer: { id: 'rId5', root: 'ftr', usual: '' },
  footnotes: { id: 'rId6', root: 'footnotes', usual: rules('footnote') },
  endnotes: { id: 'rId7', root: 'endnotes', usual: rules('endnote') },
}

/**
 * Besides the body, a sample may add markup to any part in PARTS, under the same key. The
 * background is separate because it belongs to the main document and not to a part of its own.
 */
type Sample = { body: string; background?: string } & Partial<Record<keyof typeof PARTS, string>>

/**
 * The key becomes the file's name. Each body ends with a bare section, which holds for the last
 * pages; an earlier section ends with the paragraph whose properties carry it, as in the columns.
 * A header or footer needs both its markup and a reference in the section, by the id from PARTS:
 * rId4 for the header, rId5 for the footer. Widths fit the text area: the unequal columns of 2800
 * and 5726 with 500 between them make 9026.
 */
const SAMPLES: Record<string, Sample> = {
  'agreement with articles': {
    body:
      [1, 2, 3]
        .map(
          number =>
            para(`Terms of Part ${number}`, '<w:pStyle w:val="Heading1"/><w:jc w:val="center"/>') +
            para(`${run('Delivery. ', '<w:u w:val="single"/>')}${run(CLAUSE)}`, '<w:pStyle w:val="Heading2"/><w:jc w:val="both"/>') +
            para(CLAUSE, '<w:pStyle w:val="Heading3"/><w:jc w:val="both"/>') +
            para(CLAUSE, '<w:pStyle w:val="Heading3"/><w:jc w:val="both"/>'),
        )
        .join('') + section('<w:footerReference w:type="default" r:id="rId5"/>', '<w:lnNumType w:countBy="5" w:restart="newPage"/>'),
    footer: para(
      `${run('Supply Agreement')}<w:r><w:tab/></w:r>${run('Page ')}${field('PAGE', '1')}${run(' of ')}${field('NUMPAGES', '1')}`,
      `<w:pBdr>${lines('top', 'thinThickSmallGap', 24, '622423')}</w:pBdr><w:tabs><w:tab w:val="right" w:pos="9026"/></w:tabs>`,
    ),
  },
  columns: {
    body:
      para(run('A notice in columns', '<w:b/><w:sz w:val="36"/>'), '<w:jc w:val="center"/>') +
      para('', section()) +
      para(CLAUSE, '<w:jc w:val="both"/>').repeat(7) +
      para('', section('<w:type w:val="continuous"/>', '<w:cols w:num="2" w:sep="1" w:space="500"/>')) +
      para(CLAUSE).repeat(4) +
      section(
        '<w:type w:val="continuous"/>',
        '<w:cols w:num="2" w:equalWidth="0" w:sep="1"><w:col w:w="2800" w:space="500"/><w:col w:w="5726"/></w:cols>',
      ),
  },
  'cover page': {
    body:
      para(run('SHARE PURCHASE AGREEMENT', '<w:b/><w:sz w:val="40"/>'), '<w:jc w:val="center"/>') +
      para('between', '<w:jc w:val="center"/>') +
      para(run('Alpha Limited', '<w:smallCaps/><w:sz w:val="28"/>'), '<w:jc w:val="center"/>') +
      para(
        '',
        section(
          '',
          `<w:pgBorders w:offsetFrom="page">${lines('top left bottom right', 'double', 6, '1F3864').replaceAll('w:space="1"', 'w:space="24"')}</w:pgBorders><w:vAlign w:val="center"/>`,
        ),
      ) +
      para(CLAUSE).repeat(3) +
      section('', '', 720),
    background: '<w:background w:color="FFF2CC"/>',
    settings: '<w:displayBackgroundShape/>',
  },
  tables: {
    body:
      table(
        [2600, 1800, 1800],
        ['Item|Net|Gross', 'Fees|1,200.00|1,476.00', 'Costs|80.50|99.02', 'Travel|15.00|18.45', 'Total|1,295.50|1,593.47']
          .map(text =>
            row(
              text
                .split('|')
                .map((value, at) => cell(para(value, at ? '<w:jc w:val="right"/>' : '')))
                .join(''),
            ),
          )
          .join(''),
        '<w:tblStyle w:val="Banded"/><w:tblW w:w="6200" w:type="dxa"/><w:jc w:val="center"/><w:tblLook w:firstRow="1" w:lastRow="1" w:firstColumn="1" w:lastColumn="0" w:noHBand="0" w:noVBand="1"/>',
      ) +
      para('') +
      table(
        [700, 4000, 4326],
        row(
          cell(
            para('Turned', '<w:spacing w:after="0"/>'),
            '<w:vMerge w:val="restart"/><w:textDirection w:val="btLr"/><w:vAlign w:val="center"/>',
          ) +
            cell('At the top') +
            cell('At the bottom', '<w:vAlign w:val="bottom"/>'),
          '<w:trHeight w:val="1000"/>',
        ) + row(cell('', '<w:vMerge/>') + cell(CLAUSE, '<w:gridSpan w:val="2"/><w:shd w:val="pct15" w:color="auto" w:fill="FFFFFF"/>')),
        `<w:tblW w:w="5000" w:type="pct"/><w:tblBorders>${lines('top left bottom right', 'thickThinSmallGap', 18)}${lines('insideH insideV', 'dashed', 4)}</w:tblBorders>`,
      ) +
      para('') +
      table(
        [2200, 1500],
        row(cell('Floating') + cell('right')) + row(cell('table') + cell('of two rows')),
        `<w:tblpPr w:leftFromText="180" w:rightFromText="180" w:vertAnchor="text" w:horzAnchor="margin" w:tblpXSpec="right" w:tblpY="100"/><w:tblW w:w="3700" w:type="dxa"/><w:tblBorders>${lines('top left bottom right insideH insideV', 'single', 4)}</w:tblBorders>`,
      ) +
      para(CLAUSE).repeat(3) +
      section(),
  },
  paragraphs: {
    body:
      para(
        run('T', '<w:position w:val="-10"/><w:sz w:val="116"/>'),
        '<w:keepNext/><w:framePr w:dropCap="drop" w:lines="3" w:wrap="around" w:vAnchor="text" w:hAnchor="text"/><w:spacing w:after="0" w:line="827" w:lineRule="exact"/>',
      ) +
      para(CLAUSE.slice(1)) +
      para(CLAUSE, `<w:pBdr>${lines('top left bottom right', 'double', 4, 'C00000')}</w:pBdr><w:shd w:val="clear" w:fill="FBE4D5"/>`) +
      para('First of two in one box', `<w:pBdr>${lines('top left bottom right between', 'single', 6)}</w:pBdr>`).repeat(2) +
      para(CLAUSE, '<w:spacing w:line="480" w:lineRule="auto"/><w:ind w:left="1440" w:right="1440"/><w:jc w:val="both"/>') +
      para(CLAUSE, '<w:spacing w:line="200" w:lineRule="exact"/>') +
      ['dot', 'hyphen', 'underscore', 'middleDot']
        .map(leader =>
          para(
            `${run(leader)}<w:r><w:tab/></w:r>${run('centre')}<w:r><w:tab/></w:r>${run('1,234.50')}<w:r><w:tab/></w:r>${run('end')}`,
            `<w:spacing w:after="0"/><w:tabs><w:tab w:val="center" w:pos="3000" w:leader="${leader}"/><w:tab w:val="decimal" w:pos="6000" w:leader="${leader}"/><w:tab w:val="right" w:pos="9026" w:leader="${leader}"/><w:tab w:val="bar" w:pos="4500"/></w:tabs>`,
          ),
        )
        .join('') +
      para('') +
      para(
        `${run('Signed for the Customer')}<w:r><w:tab/></w:r><w:r><w:tab/></w:r>`,
        '<w:tabs><w:tab w:val="left" w:pos="3000"/><w:tab w:val="left" w:pos="8000" w:leader="underscore"/></w:tabs>',
      ) +
      section(),
  },
  characters: {
    body:
      ['single', 'double', 'thick', 'dotted', 'dash', 'dotDash', 'wave', 'words']
        .map(kind =>
          para(
            run(`Underlined: ${kind} and more words`, `<w:u w:val="${kind}" w:color="${kind === 'wave' ? 'FF0000' : 'auto'}"/>`),
            '<w:spacing w:after="40"/>',
          ),
        )
        .join('') +
      [
        ['A frame around words', '<w:bdr w:val="single" w:sz="4" w:space="0" w:color="auto"/>'],
        ['Grey ground', '<w:shd w:val="clear" w:fill="D9D9D9"/>'],
        ['Outlined letters', '<w:outline/><w:sz w:val="36"/>'],
        ['Small Capitals of Text', '<w:smallCaps/>'],
        ['spaced out', '<w:spacing w:val="60"/>'],
        ['Lighter text', '<w:color w:val="8EAADB" w:themeColor="accent1" w:themeTint="99"/>'],
        ['Struck out twice', '<w:dstrike/>'],
        ['White on black', '<w:highlight w:val="black"/><w:color w:val="FFFFFF"/>'],
      ]
        .map(([text, format]) => para(run('Before ') + run(text!, format) + run(' after'), '<w:spacing w:after="40"/>'))
        .join('') +
      para(
        `<w:r><w:sym w:font="Wingdings" w:char="F0FE"/></w:r>${run(' ticked ')}<w:r><w:sym w:font="Wingdings" w:char="F0A8"/></w:r>${run(' empty ')}<w:r><w:sym w:font="Symbol" w:char="F061"/></w:r>${run(' alpha, non')}<w:r><w:noBreakHyphen/></w:r>${run('breaking')}`,
      ) +
      section(),
  },
  'right to left': {
    body:
      para(run('הסכם שכירות', '<w:rtl/><w:bCs/><w:szCs w:val="36"/>'), '<w:bidi/><w:jc w:val="center"/>') +
      para(
        run('המשכיר מתחייב למסור לשוכר את הדירה ביום 1.1.2026 כשהיא פנויה מכל אדם וחפץ (ראו נספח A).', '<w:rtl/>'),
        '<w:bidi/><w:jc w:val="both"/>',
      ).repeat(3) +
      para(
        run('סעיף ראשון', '<w:rtl/>'),
        '<w:bidi/><w:ind w:left="720" w:hanging="360"/><w:numPr><w:ilvl w:val="2"/><w:numId w:val="1"/></w:numPr>',
      ).repeat(2) +
      table(
        [3000, 3000, 3026],
        row(['ראשון', 'שני', 'שלישי'].map(text => cell(para(run(text, '<w:rtl/>'), '<w:bidi/>'))).join('')),
        `<w:bidiVisual/><w:tblW w:w="9026" w:type="dxa"/><w:tblBorders>${lines('top left bottom right insideH insideV', 'single', 4)}</w:tblBorders>`,
      ) +
      para('') +
      section('', '<w:bidi/>'),
  },
  notes: {
    body:
      para(
        `${run('A clause')}${noteMark('footnote', 1)}${run(' with two notes')}${noteMark('footnote', 2)}${run(' and one at the end')}${noteMark('endnote', 1)}${run('. ' + CLAUSE)}`,
      ) +
      para(CLAUSE).repeat(2) +
      section('<w:footnotePr><w:numFmt w:val="lowerLetter"/></w:footnotePr>'),
    footnotes: note('footnote', 1, CLAUSE) + note('footnote', 2, 'See the schedule.'),
    endnotes: note('endnote', 1, 'The last word.'),
  },
  letter: {
    body:
      para(
        'Private and confidential',
        '<w:framePr w:w="3000" w:hSpace="180" w:wrap="around" w:vAnchor="text" w:hAnchor="margin" w:xAlign="right" w:y="1"/>',
      ) +
      para(`${run('Dear Sirs,')}`) +
      para(CLAUSE, '<w:jc w:val="both"/>').repeat(2) +
      para(
        `${run('Date: ')}${field('DATE', '1 March 2026')}${run(', reference ')}<w:sdt><w:sdtPr><w:showingPlcHdr/><w:text/></w:sdtPr><w:sdtContent>${run('Click to enter', '<w:color w:val="808080"/>')}</w:sdtContent></w:sdt>`,
      ) +
      para(
        `<w:r><w:pict><v:rect style="width:450pt;height:1.5pt" o:hralign="center" o:hrstd="t" o:hr="t" fillcolor="#a0a0a0" stroked="f"/></w:pict></w:r>`,
      ) +
      para('Yours faithfully', '<w:ind w:left="4500"/>') +
      section('<w:headerReference w:type="default" r:id="rId4"/>'),
    header:
      para(
        run('MIRANDA &amp; PARTNERS', '<w:b/><w:spacing w:val="40"/><w:sz w:val="32"/><w:color w:val="1F3864"/>'),
        '<w:spacing w:after="0"/><w:jc w:val="center"/>',
      ) +
      para(
        `${run('12 Quay Street, Lisbon', '<w:sz w:val="18"/>')}<w:r><w:pict><v:shape id="PowerPlusWaterMarkObject1" type="#_x0000_t136" style="position:absolute;margin-left:0;margin-top:0;width:400pt;height:160pt;rotation:315;z-index:-251658752;mso-position-horizontal:center;mso-position-horizontal-relative:margin;mso-position-vertical:center;mso-position-vertical-relative:margin" fillcolor="silver" stroked="f"><v:fill opacity=".5"/><v:textpath style="font-family:&quot;Calibri&quot;;font-size:1pt" string="DRAFT"/></v:shape></w:pict></w:r>`,
        `<w:pBdr>${lines('bottom', 'double', 6, '1F3864')}</w:pBdr><w:jc w:val="center"/>`,
      ),
  },
  shapes: {
    body:
      para(
        `${run(CLAUSE)}${shape('rect', 1_500_000, 700_000, { x: 4_200_000, y: 200_000, wrap: '<wp:wrapSquare wrapText="bothSides"/>', text: 'Beside the text' })}`,
      ).repeat(1) +
      para(CLAUSE).repeat(2) +
      para(
        shape('ellipse', 1_800_000, 900_000, { x: 300_000, y: 100_000, wrap: '<wp:wrapTopAndBottom/>', text: 'Above and below', turn: 20 }),
      ) +
      para(CLAUSE) +
      para(
        `${run('Behind this text lies a ground. ' + CLAUSE)}${shape('roundRect', 5_700_000, 700_000, { x: 0, y: 0, wrap: '<wp:wrapNone/>', isBehind: true })}`,
      ) +
      para(`${run('An arrow: ')}${shape('rightArrow', 900_000, 300_000, { x: 900_000, y: 0, wrap: '<wp:wrapNone/>' })}`) +
      section(),
  },
}

/** By name. */
export function sampleDocuments(): Promise<(readonly [name: string, bytes: Uint8Array])[]> {
  // The result keeps the order of SAMPLES, whichever package is finished first. If one fails, the
  // whole promise rejects.
  return Promise.all(Object.entries(SAMPLES).map(async ([name, sample]) => [`${name}.docx`, await packageOf(sample)] as const))
}

/**
 * Body and background go into the main document. What remains in `contents` is keyed by part, so
 * the loop below can look it up by name.
 */
function packageOf({ body, background = '', ...contents }: Sample): Promise<Uint8Array> {
  const zip = new ZipArchive()
  // Content types, relationships and files all come from this one list, so that none of them names
  // a part that the others lack.
  const parts = Object.entries(PARTS)
  // The name serves for both the file and its type. The root element can differ from it, as hdr
  // does for the header, which is why PARTS gives the root separately.
  const overrides = parts.map(([name]) => `<Override PartName="/word/${name}.xml" ContentType="${TYPE}.${name}+xml"/>`).join('')
  // The ids are fixed in PARTS and not counted here, because sections in the samples cite them.
  const relations = parts.map(([name, { id }]) => `<Relationship Id="${id}" Type="${RELATION}/${name}" Target="${name}.xml"/>`).join('')
  // The default for xml says only that a file is XML. The overrides tell a reader which one is the
  // main document, the styles and so on.
  zip.set(
    '[Content_Types].xml',
    `<Types xmlns="http://schemas.openxmlformats.org/package/2006/content-types"><Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/><Default Extension="xml" ContentType="application/xml"/><Override PartName="/word/document.xml" ContentType="${TYPE}.document.main+xml"/>${overrides}</Types>`,
  )
  // This id may equal that of the styles, since ids need to be unique only within one relationship
  // file.
  const toDocument = `<Relationship Id="rId1" Type="${RELATION}/officeDocument" Target="word/document.xml"/>`
  // The way into the package: a reader starts here to find the main document.
  zip.set('_rels/.rels', `<Relationships xmlns="${RELATIONS}">${toDocument}</Relationships>`)
  // Targets are relative to the folder of the main document, so "styles.xml" leads to
  // word/styles.xml.
  zip.set('word/_rels/document.xml.rels', `<Relationships xmlns="${RELATIONS}">${relations}</Relationships>`)
  // The schema wants the background ahead of the body. Word shows it only if the settings ask for
  // it, which is why the cover page sets displayBackgroundShape as well.
  zip.set('word/document.xml', `<w:document ${NAMESPACES}>${background}<w:body>${body}</w:body></w:document>`)
  // Writes each part even if the sample adds nothing to it, as the types and relationships above
  // already promise it.
  for (const [name, { root, usual }] of parts) {
    // The sample's markup has to come first for the settings, where the schema puts
    // displayBackgroundShape ahead of compat. The numbers of notes do not suffer from standing
    // before the separators, as references go by id.
    zip.set(`word/${name}.xml`, `<w:${root} ${NAMESPACES}>${contents[name as keyof typeof contents] ?? ''}${usual}</w:${root}>`)
  }
  return zip.write()
}
