// The text of elements.

import type { ShapeElement, TextBody, TextParagraph } from '../../model'
import { DEFAULT_BODY_INSETS } from '../../reader'
import { ensureRunLinkRels, isConnectorXml } from '../../writer'
import { storedXml } from '../elements/edit-element'
import type { EditOp, OpContext, OpResult, Operation } from '../script/edit-op'
import {
  between,
  isFields,
  oneOf,
  readFields,
  requireBoolean,
  requireFinite,
  requireHexColor,
  requireNotNegative,
  requireText,
  type FieldCheck,
} from '../script/fields'
import { readParagraphs } from '../script/paragraphs'
import { ensure, needs } from '../script/refusals'
import { resolveWritable } from '../script/targets'
import { editTexts, writeText } from '../text/edit-texts'
import { applyEditParagraphs, levelsChanged } from '../text/edited-paragraphs'
import { withParagraphFont, type FontPatch } from '../text/font'
import { withParagraphFormat, type ParagraphFormat } from '../text/paragraph-format'

/**
 * Only setText limits the types; formatTexts resolves its target without this list.
 */
const SHAPES = ['text', 'shape'] as const
const NO_OWN_TEXT = 'shows an equation or the like, whose text cannot be edited'

/**
 * The given paragraphs are not stored as they are but applied over those already there, so runs
 * can refer back to their sources. Refusals that need no writing come before the returned
 * function.
 */
export const setText: Operation = (op, ctx) => {
  const { paragraphs } = op
  needs(op, Array.isArray(paragraphs), '"paragraphs": an EditParagraph array.')
  const edited = readParagraphs(ctx, op, paragraphs)
  const { slide, id, el, group, diagram } = resolveWritable(ctx, op, { types: SHAPES, allowPart: true })
  // A group may be found without the child that was asked for, so el can be missing. The check
  // also narrows the type, which the reading of el.text below depends on.
  ensure(op, el?.type === 'text' || el?.type === 'shape', `no text child "${id}" in group "${group?.id}".`)
  ensure(op, !el.standsIn, `element "${id}" ${NO_OWN_TEXT}.`)
  const place = { slide, el, ...(group && { group }), ...(diagram && { diagram }) }
  // The stored XML has to be asked, because a connector can get past the type check above.
  const isConnector = isConnectorXml(storedXml(place))
  ensure(op, !isConnector, `${group ? 'group child' : 'element'} "${id}" is a connector, which cannot hold text.`)
  // The fresh body is not attached to the element, so el.text stays unset and still tells below
  // that the text is new.
  const text = el.text ?? newTextBody(el)
  // Pasted words come without theirs.
  const isOnlyLink = edited.some(({ runs }) => runs.some(({ link }) => link)) && plainText(edited) === plainText(text.paragraphs)
  // In a diagram, a link on unchanged words is refused, since the link would be the whole edit. If
  // "Plan" becomes "Plan B" with a link, the edit goes on, but no relationship is made for the
  // link.
  ensure(op, !diagram || !isOnlyLink, 'the texts of diagrams hold no links.')
  return () => {
    const changed = applyEditParagraphs(text.paragraphs, edited)
    // Applies only to the first text of a shape that newTextBody anchored in the middle. An
    // alignment that the edit brings is kept.
    if (!el.text && text.anchor) for (const paragraph of changed) paragraph.align ??= 'center'
    if (!diagram) ensureRunLinkRels(ctx.opened, slide, changed)
    const isWritten = writeText(ctx.opened, place, el, { ...text, paragraphs: changed })
    ensure(op, isWritten, `the child slice for "${id}" could not be located inside group "${group?.id}".`)
    // Changed levels are reported only for elements that stand directly on the slide; for group
    // children and diagrams levelDirty is false.
    return { before: plainText(text.paragraphs), after: { levelDirty: !group && !diagram && levelsChanged(text.paragraphs, edited) } }
  }
}

/**
 * The fields are checked once, while the op is read, and the resulting patch is then applied to
 * paragraph after paragraph.
 */
export const setFont: Operation = (op, ctx) => {
  const { font } = op
  needs(op, isFields(font), '"font": an ElementFontPatch object.')
  const patch = readFields<FontPatch>(op, font, 'font.', {
    color: requireHexColor,
    fontSizePt: requirePoints,
    fontFamily: requireText,
    bold: requireBoolean,
    italic: requireBoolean,
    underline: requireBoolean,
    strike: requireBoolean,
    baseline: between(-100, 100),
  })
  return formatTexts(op, ctx, 'has no editable text to format', paragraph => withParagraphFont(paragraph, patch), font)
}

export const setParagraphFormat: Operation = (op, ctx) => {
  const { format } = op
  needs(op, isFields(format), '"format": a ParagraphFormatPatch object.')
  // Spacing and bullet measures may not be negative. The indent is a change rather than a measure,
  // so it may go either way, up to 8.
  const patch = readFields<ParagraphFormat>(op, format, 'format.', {
    lineSpacingPct: requireNotNegative,
    spaceBeforePt: requireNotNegative,
    spaceAfterPt: requireNotNegative,
    bulletSizePct: requireNotNegative,
    bulletHangEmu: requireNotNegative,
    bulletColor: requireHexColor,
    rtl: requireBoolean,
    align: oneOf('left', 'center', 'right', 'justify'),
    bullet: oneOf('none', 'char', 'number'),
    bulletChar: requireText,
    indentDelta: between(-8, 8),
  })
  return formatTexts(op, ctx, 'has no paragraphs to format', paragraph => withParagraphFormat(paragraph, patch), format)
}

function formatTexts(
  op: EditOp,
  ctx: OpContext,
  refusal: string,
  edit: (paragraph: TextParagraph) => TextParagraph,
  after: unknown,
): () => OpResult {
  const { slide, id, el, group, diagram } = resolveWritable(ctx, op, { allowPart: true })
  return () => {
    // A missing child leaves isEdited undefined, so it ends in the same refusal as an element
    // whose texts take no edit.
    const isEdited = el && editTexts(ctx.opened, { slide, el, ...(group && { group }), ...(diagram && { diagram }) }, edit)
    ensure(op, isEdited, `element "${id}" ${refusal}.`)
    return { after }
  }
}

const requirePoints: FieldCheck = (op, value, field) => {
  // Must come first: it makes sure the value is a finite number before it is compared. A size of 0
  // is then refused, while 0.5 passes.
  requireFinite(op, value, field)
  ensure(op, value > 0, `"${field}" must be > 0 (points).`)
}

/** A shape that is no text box has its text in the middle. */
function newTextBody({ type, placeholder, txBox }: ShapeElement): TextBody {
  const isAutoShape = type === 'shape' && !placeholder && !txBox
  // The insets are copied, so changing those of one body cannot alter the shared defaults. The
  // anchor is set only for plain shapes, and setText takes it as the sign to centre new
  // paragraphs.
  return { paragraphs: [], insets: { ...DEFAULT_BODY_INSETS }, autofit: 'none', wrap: true, ...(isAutoShape && { anchor: 'middle' }) }
}

/**
 * Runs are joined without a gap and paragraphs with a line break, so "a" and "b" followed by "c"
 * give "ab\nc". Splitting the same words into other runs therefore does not count as a change of
 * text.
 */
function plainText(paragraphs: readonly { runs: readonly { text: string }[] }[]): string {
  return paragraphs.map(({ runs }) => runs.map(({ text }) => text).join('')).join('\n')
}
