// A Markdown text as the blocks of a new Word document.

import MarkdownItParser, { type MarkdownIt, type Token } from 'markdown-it'
import {
  type DocRun,
  type DocxSaveOptions,
  type FinalBlock,
  type ListReference,
  type ParagraphBlock,
  type ParagraphFormat,
} from '../../../main/docx'
import { headingNamer } from '../rendering/heading-names'
import { beginsFromRight, directed } from './directions'
import {
  CODE_FORMAT,
  TASK_BOXES,
  attributeOf,
  formulaRun,
  inlineRuns,
  isSeen,
  markRepeats,
  noteId,
  type Format,
  type Inline,
  type PictureHere,
  type Places,
} from './inline-runs'
import { fitted, pictureRun, type Pictures } from './pictures'
import { cellOfTag, cellsOf, tableModel, withCoveredCells, type Cell } from './tables'

/**
 * `blocks` are the body in its order. `options` go with them to `saveDocx`: without them numbered
 * lists lose their numbering entries, and notes their text.
 */
export interface ConvertedText {
  blocks: FinalBlock[]
  options: DocxSaveOptions
}

type Restart = NonNullable<NonNullable<DocxSaveOptions['numbering']>['restartNums']>[number]

/** The lists that every new document has. */
const BULLETS = { numId: '1' }
const NUMBERS = { abstractNumId: '1' }
/**
 * Each numbered list gets the next number from here: the first is "10", the second "11". So none
 * meets the "1" that all bullets share.
 */
const FIRST_NEW_LIST = 10
/**
 * Goes together with what it encloses. The shortest match is taken, so the text between two
 * comments or two scripts stays.
 */
const UNSEEN_HTML = /<!--[^]*?-->|<(script|style)\b[^]*?<\/\1>/gi
/**
 * The group around the whole makes `split` keep the tags between the texts. Without the flag `g`,
 * `test` remembers no position from one part to the next.
 */
const BLOCK_TAG = /(<\/?(?:p|div|h[1-6]|[uod]l|li|d[dt]|table|t[rhd]|blockquote|section|article|details|summary|center|pre)\b[^>]*>)/i
const HEADING = /<h[1-6]\b[^>]*>/gi
const NOWHERE: Places = new Map()
const DEEPEST_LEVEL = 4
const INDENT_TWIPS = 720
const QUOTE_TWIPS = 480
const GREY = 'BFBFBF'
/** Neighbours get another one each: Word draws a single line for those that look the same. */
const RULES = [GREY, 'BFBFC0']
/** Pictures that stand in lines count from here, so that no other has the same number. */
const FIRST_PICTURE_ID = 20_000

/** Every picture of the text, so that they can be read before it is converted. */
export function picturesOf(markdown: MarkdownIt, text: string): string[] {
  // Pictures stand in inline tokens and in blocks of HTML, so both are read just as they are for
  // the conversion. No places are needed, since links are thrown away here. One that occurs twice
  // is named once, where it comes first.
  const sources = markdown.parse(text, {}).flatMap(({ type, children, content }) => {
    const inline = type === 'inline' ? inlineRuns(children!, NOWHERE) : type === 'html_block' ? htmlRuns(markdown, content, NOWHERE) : []
    return inline.flatMap(part => ('picture' in part ? [part.picture] : []))
  })
  return [...new Set(sources)]
}

export function convertText(markdown: MarkdownIt, text: string, pictures: Pictures): ConvertedText {
  const tokens = markdown.parse(text, {})
  const notesAt = tokens.findIndex(({ type }) => type === 'footnote_block_open')
  // Reads all headings before anything is written, since a link may stand before the heading that
  // it names.
  const places = headingsIn(tokens)
  const writer = new BlockWriter(markdown, pictures, places)
  const body = notesAt < 0 ? tokens : tokens.slice(0, notesAt)
  markRepeats(body)
  writer.write(body)
  // Notes come after the body and from the same writer, so that their lists and pictures go on
  // counting where the body ended. This must also happen before `restarts` is read below, because
  // a numbered list in a note adds to it.
  const stories = notesAt < 0 ? {} : notesIn(tokens.slice(notesAt), writer)
  return {
    blocks: writer.blocks,
    options: {
      ...(writer.restarts.length > 0 && { numbering: { restartNums: writer.restarts } }),
      ...(notesAt >= 0 && { stories }),
    },
  }
}

/** A bookmark for each heading, by the name that links give it. */
function headingsIn(tokens: readonly Token[]): Places {
  // From the name in a link to the bookmark in Word. With two headings "The lease", `the-lease-1`
  // leads to the second one, `_heading2`. When a name comes again, the first heading keeps it.
  const places = new Map<string, string>()
  const add = (name: string): void => {
    if (name && !places.has(name)) places.set(name, `_heading${places.size + 1}`)
  }
  const nameOf = headingNamer()
  tokens.forEach(({ type, content }, index) => {
    if (type === 'heading_open') add(nameOf(wordsOf(tokens[index + 1]!)))
    else if (type === 'html_block') for (const [tag] of content.matchAll(HEADING)) add(attributeOf(tag, 'id'))
  })
  return places
}

/**
 * Only plain words and inline code count for a name, not tags or marks of emphasis: "The *lease*!"
 * gives "The lease!".
 */
function wordsOf({ children }: Token): string {
  return children!.map(({ type, content }) => (type === 'text' || type === 'code_inline' ? content : '')).join('')
}

interface OpenList {
  reference: ListReference & { kind: 'bullet' | 'ordered' }
  /** The list's current item has no paragraph yet. */
  isNewItem: boolean
}

class BlockWriter {
  readonly blocks: FinalBlock[] = []
  readonly restarts: Restart[] = []
  /**
   * The innermost list is the last. The length is the depth, from which levels and indents follow.
   */
  readonly #lists: OpenList[] = []
  #quotes = 0
  readonly #markdown: MarkdownIt
  readonly #pictures: Pictures
  readonly #places: Places
  /**
   * Counts names that repeat, as the one in `headingsIn` does. Both must see the same headings in
   * the same order, or bookmarks would end up at other headings than the links mean.
   */
  readonly #headingName = headingNamer()
  #rules = 0
  #isInNote = false
  #pictureId = FIRST_PICTURE_ID

  constructor(markdown: MarkdownIt, pictures: Pictures, places: Places) {
    this.#markdown = markdown
    this.#pictures = pictures
    this.#places = places
  }

  /**
   * Goes through the flat list of tokens. The words of a heading or paragraph are in the token
   * right after the opening one; tokens without a branch here, like most closing ones, are passed
   * over.
   */
  write(tokens: readonly Token[]): void {
    for (let index = 0; index < tokens.length; index++) {
      const token = tokens[index]!
      const { type, content } = token
      if (type === 'heading_open') {
        const words = tokens[index + 1]!
        const name = this.#headingName(wordsOf(words))
        this.#text(words.children!, { type: 'heading', level: Number(token.tag.slice(1)), ...this.#bookmark(name) })
      } else if (type === 'paragraph_open') this.#text(tokens[index + 1]!.children!)
      else if (type === 'bullet_list_open') this.#openList('bullet')
      else if (type === 'ordered_list_open') this.#openList('ordered', Number(token.attrGet('start') ?? 1))
      else if (type === 'bullet_list_close' || type === 'ordered_list_close') this.#lists.pop()
      else if (type === 'list_item_open') this.#lists.at(-1)!.isNewItem = true
      else if (type === 'blockquote_open') this.#quotes++
      else if (type === 'blockquote_close') this.#quotes--
      else if (type === 'hr') this.#paragraph([], {}, { borders: 'b', borderStyle: { color: RULES[this.#rules++ % 2] } })
      else if (type === 'fence' && token.info.trim() === 'math') this.#paragraph([formulaRun(content, true)])
      else if (type === 'formula_block') this.#paragraph([formulaRun(content, true)])
      else if (type === 'fence' || type === 'code_block') this.#code(content)
      else if (type === 'html_block') this.#html(content)
      else if (type === 'table_open') {
        const end = tokens.findIndex((other, at) => at > index && other.type === 'table_close')
        this.#table(cellsOf(tokens.slice(index, end), this.#places))
        index = end
      }
    }
  }

  /**
   * Writes the note behind the blocks that are there and then takes it off again, so the body
   * stays as it was. The lists and quotes of the body must be closed by then, or the note would be
   * indented with them.
   */
  note(tokens: readonly Token[]): FinalBlock[] {
    const start = this.blocks.length
    this.#isInNote = true
    this.write(tokens)
    this.#isInNote = false
    const blocks = this.blocks.splice(start)
    const [first] = blocks
    // Behind the number.
    if (first?.kind === 'generated') first.block.runs.unshift({ text: ' ' })
    return blocks
  }

  #bookmark(name: string): Pick<ParagraphBlock, 'bookmarks'> {
    const bookmark = this.#places.get(name)
    return bookmark === undefined ? {} : { bookmarks: [bookmark] }
  }

  #openList(kind: 'bullet' | 'ordered', start = 1): void {
    // Deeper lists stay on the last level: a list within five others gets level 4, like the one
    // around it.
    const level = Math.min(this.#lists.length, DEEPEST_LEVEL)
    let { numId } = BULLETS
    if (kind === 'ordered') {
      numId = String(FIRST_NEW_LIST + this.restarts.length)
      // Without an entry of its own a list would go on counting from the one before. A list that
      // begins with "5." on the outermost level gets the override `{ 0: 5 }`.
      this.restarts.push({ numId, ...NUMBERS, startOverrides: { [level]: start } })
    }
    this.#lists.push({ reference: { kind, numId, ilvl: level }, isNewItem: false })
  }

  #text(tokens: readonly Token[], fields: Partial<ParagraphBlock> = {}): void {
    this.#inline(inlineRuns(tokens, this.#places), fields)
  }

  /** A picture that stands alone has a paragraph of its own. */
  #inline(given: readonly Inline[], fields: Partial<ParagraphBlock> = {}, format: ParagraphFormat = {}): void {
    // A picture that has neither bytes nor a text to stand for it goes here, so that it does not
    // leave an empty paragraph. One with a text stays and shows that.
    const inline = given.filter(part => !('picture' in part) || part.text !== '' || this.#pictures.has(part.picture))
    const seen = inline.filter(isSeen)
    const [first] = seen
    const image = first && 'picture' in first && this.#pictures.get(first.picture)
    // Within a list or quote the picture stays in a paragraph, because a block of its own carries
    // neither bullet nor indent.
    if (image && seen.length === 1 && this.#lists.length + this.#quotes === 0) {
      this.blocks.push({ kind: 'image', image: fitted(image, first.widthPx) })
    } else if (seen.length > 0) {
      this.#paragraph(
        inline.map(part => ('picture' in part ? this.#pictureRun(part) : part)),
        fields,
        format,
      )
    }
  }

  /**
   * An arrow function, as it is also handed to `tableModel` and must keep its `this`. All pictures
   * in lines, in tables and notes too, take their numbers here.
   */
  readonly #pictureRun = (picture: PictureHere, roomPx?: number): DocRun => pictureRun(picture, this.#pictures, this.#pictureId++, roomPx)

  /** Only headings, lists, tables, and the ends and sides of paragraphs count of the structure of HTML. */
  #html(content: string): void {
    // What the tags seen so far mean for the next text. Opening tags set it, closing ones take it
    // back, and only texts between them write paragraphs.
    let fields: Partial<ParagraphBlock> = {}
    const outerLists = this.#lists.length
    const rows: Cell[][] = []
    /** Of the innermost element that has one. */
    let side: { tag: string; align: 'left' | 'center' | 'right' } | undefined
    for (const part of content.replace(UNSEEN_HTML, '').split(BLOCK_TAG)) {
      // For a text all three stay empty, so `tag` is '' below and tells texts from tags.
      const [, slash, name = ''] = BLOCK_TAG.test(part) ? (/^<(\/?)(\w+)/.exec(part) ?? []) : []
      const tag = name.toLowerCase()
      const isList = tag === 'ul' || tag === 'ol'
      // Present from the first cell until the table ends; meanwhile all text goes into the cell
      // and not into paragraphs.
      const cell = rows.at(-1)?.at(-1)
      if (slash && tag === side?.tag) side = undefined
      else if (tag && !slash) side = sideOf(part, tag) ?? side
      if (tag === 'tr') {
        if (!slash) rows.push([])
      } else if (tag === 'td' || tag === 'th') {
        if (!slash) rows.at(-1)?.push(cellOfTag(part, tag))
      } else if (tag === 'table') {
        // `splice` hands over the rows and empties the list at once, so that the text after the
        // table is not taken for that of its last cell.
        if (slash) this.#table(rows.splice(0))
      } else if (cell) {
        if (!tag) cell.inline.push(...htmlRuns(this.#markdown, part, this.#places, cell.isHeader ? { bold: true } : {}))
        else if (slash) cell.inline.push({ text: '\n' })
      } else if (!tag) this.#inline(htmlRuns(this.#markdown, part, this.#places), fields, side && { align: side.align })
      else if (slash) {
        fields = {}
        // Closes only lists that this HTML has opened, never those of the Markdown around it.
        if (isList && this.#lists.length > outerLists) this.#lists.pop()
      } else if (/^h[1-6]$/.test(tag)) fields = { type: 'heading', level: Number(tag[1]), ...this.#bookmark(attributeOf(part, 'id')) }
      else if (isList) this.#openList(tag === 'ul' ? 'bullet' : 'ordered', Number(attributeOf(part, 'start')) || 1)
      else if (tag === 'li') {
        // The list may have begun before an empty line, which ends what is read as HTML.
        if (this.#lists.length === 0) this.#openList('bullet')
        this.#lists.at(-1)!.isNewItem = true
      }
    }
    // An empty line in a table ends what is read as HTML.
    this.#table(rows)
    // Lists that the HTML has left open end with it; otherwise all that follows would be indented.
    this.#lists.length = outerLists
  }

  #code(text: string): void {
    // The text ends with a line break, which would show as an empty line at the foot of the grey
    // box.
    this.#paragraph([{ text: text.replace(/\n$/, ''), sizeHalfPoints: 19, ...CODE_FORMAT }], {}, { shadingFill: 'F2F2F2' })
  }

  #paragraph(given: DocRun[], fields: Partial<ParagraphBlock> = {}, format: ParagraphFormat = {}): void {
    const runs = given.map(directed)
    const list = this.#lists.at(-1)
    // Only the first paragraph of an item gets the bullet. A heading in its place keeps its own
    // type, and the item counts as begun all the same.
    const isItem = list?.isNewItem === true && fields.type === undefined
    // The box of a task stands where others have their bullets.
    const isTask = isItem && TASK_BOXES.includes(runs[0]?.text ?? '')
    if (list) list.isNewItem = false
    // An item leaves its indent to its list until a quote or a box asks for more. In one quote, an
    // item of the outermost list has its text at 480 + 720 = 1200 twips and its bullet 360 before
    // that. A second paragraph of an item without a quote stands at 720.
    const indentLeft = (isItem ? 0 : this.#lists.length * INDENT_TWIPS) + this.#quotes * QUOTE_TWIPS
    const hasOwnIndent = isTask || indentLeft > 0
    const textAt = isItem ? indentLeft + (list.reference.ilvl + 1) * INDENT_TWIPS : indentLeft
    const block: ParagraphBlock = {
      id: '',
      docxIndex: -1,
      originalXml: '',
      type: isItem && !isTask ? 'listItem' : 'paragraph',
      ...(isItem && (isTask ? { styleId: 'ListParagraph' } : { list: list.reference })),
      runs: this.#isInNote ? runsOfNote(runs) : isTask ? taskRuns(runs) : runs,
      ...fields,
      format: {
        ...(beginsFromRight(runs) && { bidi: true }),
        ...(hasOwnIndent && { indentLeft: textAt }),
        ...(isTask && { tabStops: [{ pos: textAt, val: 'left' as const }] }),
        ...(isItem && hasOwnIndent && { indentFirstLine: -360 }),
        ...(this.#isInNote && { spaceAfter: 0 }),
        ...(this.#quotes > 0 && { borders: 'l', borderStyle: { szEighths: 18, spacePt: 8, color: GREY } }),
        ...format,
      },
    }
    this.blocks.push({ kind: 'generated', block })
  }

  #table(given: readonly Cell[][]): void {
    // Rows without cells go first. A table that has nothing else leaves no block, so this can be
    // called with no rows at all.
    const rows = withCoveredCells(given.filter(row => row.length > 0))
    if (rows.length === 0) return
    if (!this.#isInNote) {
      const table = tableModel(rows, this.#pictures, this.#pictureRun)
      // Without a paragraph between them two tables are one.
      this.blocks.push({ kind: 'table', table }, { kind: 'xml', xml: '<w:p/>' })
    } else {
      // Many programs show no tables in notes.
      for (const row of rows) this.#inline(row.flatMap(({ inline }, index) => [...(index > 0 ? [{ text: '\t' }] : []), ...inline]))
    }
  }
}

function sideOf(part: string, tag: string): { tag: string; align: 'left' | 'center' | 'right' } | undefined {
  // A `center` element is its own answer; otherwise the attribute goes before the style. Other
  // values, such as "justify", give no side.
  const written = tag === 'center' ? tag : attributeOf(part, 'align') || /text-align:\s*(\w+)/.exec(attributeOf(part, 'style'))?.[1]
  const align = (['left', 'center', 'right'] as const).find(one => one === written?.toLowerCase())
  return align && { tag, align }
}

/** The text begins where that of a list does, also in its further lines. */
function taskRuns([box, first, ...others]: readonly DocRun[]): DocRun[] {
  // The tab leads from the box to the tab stop that `#paragraph` sets. The blank that was between
  // box and text must go, or the first line would begin a little further in than the next.
  return [{ ...box!, text: `${box!.text}\t` }, ...(first ? [{ ...first, text: first.text.trimStart() }] : []), ...others]
}

function notesIn(tokens: readonly Token[], writer: BlockWriter): NonNullable<DocxSaveOptions['stories']> {
  const notes: Record<`footnote:${string}`, FinalBlock[]> = {}
  let start = 0
  tokens.forEach((token, index) => {
    // The tokens of a note run from its opening to its first anchor. With `??=` the note is not
    // written again for further anchors, which would use up numbers of lists and pictures for
    // nothing.
    if (token.type === 'footnote_open') start = index
    // One leads back to each reference.
    else if (token.type === 'footnote_anchor') notes[`footnote:${noteId(token)}`] ??= writer.note(tokens.slice(start, index))
  })
  return notes
}

/** Notes have no notes of their own. */
function runsOfNote(runs: readonly DocRun[]): DocRun[] {
  // The run's own size wins, so code keeps its 19 half-points where other text gets 20.
  return runs.filter(({ noteRef }) => !noteRef).map(run => ({ sizeHalfPoints: 20, ...run }))
}

/** Tags within a text are read like those of a paragraph, and other markup in it is no Markdown. */
function htmlRuns(markdown: MarkdownIt, html: string, places: Places, base?: Format): Inline[] {
  const parts = html.replace(UNSEEN_HTML, '').split(/(<[^>]*>)/)
  const tokens = parts.flatMap(part => {
    if (!part) return []
    const isTag = part.startsWith('<')
    const token = new MarkdownItParser.Token(isTag ? 'html_inline' : 'text', '', 0)
    // `unescapeAll` resolves entities but also Markdown's backslashes, which mean nothing in HTML;
    // doubled, they come out as they were. Blanks are joined before that, so one written as an
    // entity is kept.
    token.content = isTag ? part : markdown.utils.unescapeAll(part.replaceAll('\\', '\\\\').replace(/\s+/g, ' '))
    return [token]
  })
  return inlineRuns(tokens, places, base)
}
