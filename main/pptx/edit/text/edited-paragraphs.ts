// New paragraphs from those that a text had and those that an edit wants: what the edit leaves out stays as it was.

import { present } from '../../../../common'
import type { TextParagraph, TextRun } from '../../model'
import { encodeRunLink, hex6, type LinkTarget } from '../../writer'
import { withFont, type FontPatch } from './font'
import { withParagraphFormat, type ParagraphFormat } from './paragraph-format'

type GivenFormat = Pick<
  ParagraphFormat,
  'align' | 'bullet' | 'bulletChar' | 'marginEmu' | 'lineSpacingPct' | 'spaceBeforePt' | 'spaceAfterPt' | 'rtl'
>

export interface EditParagraph extends GivenFormat {
  runs: EditRun[]
  /** The paragraph that this one goes on with; without it, that at the same place, or the last: a line that is added to a list is one of it. */
  srcPara?: number
  /** The level in its list. */
  level?: number
}

export interface EditRun extends Omit<FontPatch, 'fontSizePt'> {
  text: string
  /** The run of the old paragraph whose look this one goes on with. */
  srcRun?: number
  /** The paragraph of `srcRun`, where the run has come from another one than the rest. */
  srcPara?: number
  /** Points. */
  fontSize?: number
  /** Null takes a link away. */
  link?: LinkTarget | null
}

/** Some families go by two names. */
const FONT_ALIAS = new Map([
  ['微软雅黑', 'microsoft yahei'],
  ['苹方', 'pingfang sc'],
  ['宋体', 'simsun'],
  ['黑体', 'simhei'],
  ['楷体', 'kaiti'],
  ['仿宋', 'fangsong'],
  ['等线', 'dengxian'],
])

export function applyEditParagraphs(current: readonly TextParagraph[], edited: readonly EditParagraph[]): TextParagraph[] {
  return edited.map(({ runs, srcPara, level, align, ...format }, index) => {
    const source = srcPara === undefined ? (current[index] ?? current.at(-1)) : current[srcPara]
    const sourceOf = (run: EditRun): TextParagraph | undefined => (run.srcPara === undefined ? source : current[run.srcPara])
    const paragraph: TextParagraph = { ...source, runs: runs.map((run, at) => editedRun(sourceRun(sourceOf(run), run, at), run)) }
    return withParagraphFormat(paragraph, {
      ...format,
      // What repeats the old alignment goes on inheriting it.
      ...(align !== source?.align && { align }),
      ...(level !== undefined && { indentDelta: level - (source?.level ?? 0) }),
    })
  })
}

export function levelsChanged(current: readonly TextParagraph[], edited: readonly EditParagraph[]): boolean {
  return edited.some(({ level, srcPara }, index) => level !== undefined && level !== (current[srcPara ?? index]?.level ?? 0))
}

/** A run that comes after all others looks like the first. Empty ones between them have a look that nobody has seen. */
function sourceRun(source: TextParagraph | undefined, { srcRun }: EditRun, index: number): TextRun | undefined {
  if (srcRun !== undefined) return source?.runs[srcRun]
  const written = source?.runs.filter(({ text }) => text !== '') ?? []
  return written[index] ?? written[0] ?? source?.runs[0]
}

function editedRun(source: TextRun | undefined, edit: EditRun): TextRun {
  const { text, fontSize, link, ...look } = edit
  const run = withFont({ ...source, text }, changedLook(source, { ...look, fontSizePt: fontSize }))
  if (!isSameField(source, edit)) {
    delete run.field
    delete run.fieldId
  }
  return link === undefined ? run : withLink(run, link)
}

/**
 * Whether the text still stands for the same field. Other programs would put a number or a date in the place of a new one. Pages show the
 * number that a slide has by now.
 */
function isSameField(source: TextRun | undefined, { text, srcRun }: EditRun): boolean {
  return text === source?.text || (srcRun !== undefined && source?.field === 'slidenum' && /^\d+$/.test(text))
}

/** What repeats the old look goes on inheriting it. */
function changedLook(source: TextRun | undefined, look: FontPatch): FontPatch {
  const { fontFamily, fontSizePt, bold, italic, underline = source?.underline, strike = source?.strike, color, baseline } = look
  return present<FontPatch>({
    fontFamily: fontFamily !== undefined && fontKey(fontFamily) === fontKey(source?.fontFamily) ? undefined : fontFamily,
    fontSizePt: fontSizePt === source?.fontSize ? undefined : fontSizePt,
    bold: bold === source?.bold ? undefined : bold,
    italic: italic === source?.italic ? undefined : italic,
    underline: Boolean(underline) === Boolean(source?.underline) ? undefined : underline,
    strike: Boolean(strike) === Boolean(source?.strike) ? undefined : strike,
    baseline,
    color: color !== undefined && source?.color !== undefined && hex6(color) === hex6(source.color) ? undefined : color,
  })
}

function withLink(run: TextRun, link: LinkTarget | null): TextRun {
  const hyperlink = link ? encodeRunLink(link) : undefined
  if (hyperlink === run.hyperlink) return run
  const { hyperlink: _, hyperlinkRId: _id, hyperlinkAction: _action, hyperlinkTooltip: _tooltip, ...rest } = run
  // The relationship comes when the text is written.
  return hyperlink === undefined ? rest : { ...rest, hyperlink }
}

function fontKey(family: string | undefined): string | undefined {
  return family && (FONT_ALIAS.get(family) ?? family.toLowerCase())
}
