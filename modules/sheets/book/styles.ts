// How a cell looks after the user has changed its format.

import type { BorderEdge, CellStyle, RichRun, StoredRun, StyleEditBorder, WorkbookStyleEdit } from '../../../main/xlsx/contract'

const known = new WeakMap<WorkbookStyleEdit, WeakMap<CellStyle, CellStyle>>()

/** The same objects give the same answer, so thousands of cells share it. */
export function withStyleEdit(style: CellStyle, edit: WorkbookStyleEdit): CellStyle {
  const ofEdit = known.get(edit) ?? new WeakMap<CellStyle, CellStyle>()
  known.set(edit, ofEdit)
  const changed = ofEdit.get(style) ?? change(style, edit)
  ofEdit.set(style, changed)
  return changed
}

function change(style: CellStyle, edit: WorkbookStyleEdit): CellStyle {
  const { underlineStyle, fontColor, fillColor, protectionLocked, protectionHidden, numberFormat } = edit
  const { borderTop, borderBottom, borderLeft, borderRight, ...same } = edit
  const next: CellStyle = { ...style, ...(same as Partial<CellStyle>) }
  const set = <Name extends keyof CellStyle>(name: Name, value: CellStyle[Name] | null): void => {
    if (value === null || value === undefined) delete next[name]
    else next[name] = value
  }
  if (underlineStyle) next.underline = true
  if (edit.underline !== undefined || underlineStyle) set('doubleUnderline', underlineStyle === 'double' || null)
  if (edit.fontFamily) delete next.fontScheme
  if (fontColor !== undefined) {
    set('fontColor', fontColor)
    delete next.fontColorTheme
    delete next.fontColorTint
  }
  if (fillColor !== undefined) {
    set('fillColor', fillColor)
    delete next.fillColorTheme
    delete next.fillColorTint
  }
  if (protectionLocked !== undefined) set('unlocked', !protectionLocked || null)
  if (protectionHidden !== undefined) set('formulaHidden', protectionHidden || null)
  if (numberFormat === 'General') delete next.numberFormat
  for (const [name, edge] of Object.entries({ borderTop, borderBottom, borderLeft, borderRight })) {
    if (edge !== undefined) set(name as 'borderTop', edgeOf(edge))
  }
  return next
}

function edgeOf(edge: StyleEditBorder): BorderEdge | null {
  return edge
}

const editsOfStyles = new WeakMap<CellStyle, WorkbookStyleEdit | undefined>()

/** What makes the default format look like this one: for cells whose format is copied. Thousands of cells share it. */
export function styleEditOf(style: CellStyle): WorkbookStyleEdit | undefined {
  if (!editsOfStyles.has(style)) editsOfStyles.set(style, readStyleEdit(style))
  return editsOfStyles.get(style)
}

/** Undefined for the default format itself. */
function readStyleEdit(style: CellStyle): WorkbookStyleEdit | undefined {
  const { bold, italic, underline, strikethrough, wrapText, doubleUnderline } = style
  const edge = (one: BorderEdge | undefined): StyleEditBorder | undefined => one && ({ ...one } as StyleEditBorder)
  const edit: WorkbookStyleEdit = {
    ...(bold && { bold }),
    ...(italic && { italic }),
    ...(underline && { underline, ...(doubleUnderline && { underlineStyle: 'double' as const }) }),
    ...(strikethrough && { strikethrough }),
    ...(wrapText && { wrapText }),
    fontFamily: style.fontFamily,
    fontSize: style.fontSize,
    fontColor: hexOf(style.fontColor),
    fillColor: hexOf(style.fillColor),
    horizontalAlignment: choiceOf(style.horizontalAlignment, ['left', 'center', 'right', 'justify', 'distributed']),
    verticalAlignment: choiceOf(style.verticalAlignment, ['top', 'center', 'bottom']),
    textRotation: style.textRotation,
    indent: style.indent,
    numberFormat: style.numberFormat,
    ...(style.unlocked && { protectionLocked: false }),
    ...(style.formulaHidden && { protectionHidden: true }),
    borderTop: edge(style.borderTop),
    borderBottom: edge(style.borderBottom),
    borderLeft: edge(style.borderLeft),
    borderRight: edge(style.borderRight),
  }
  const told = Object.entries(edit).filter(([, value]) => value !== undefined)
  return told.length > 0 ? Object.fromEntries(told) : undefined
}

function hexOf(color: string | undefined): string | undefined {
  return color && /^#[0-9a-f]{6}$/i.test(color) ? color : undefined
}

function choiceOf<Choice extends string>(value: string | undefined, choices: readonly Choice[]): Choice | undefined {
  return choices.find(choice => choice === value)
}

export function isDateFormat(code: string | undefined): boolean {
  return code !== undefined && /[dy]|m{3}/i.test(lettersOf(code))
}

/** How many months lie between two dates that such a format tells apart; 0 where it shows days. */
export function monthsApart(code: string): number {
  const letters = lettersOf(code)
  return /d/i.test(letters) ? 0 : /m/i.test(letters) ? 1 : 12
}

/** Whether the format shows a time of the day, or a duration. */
export function isTimeFormat(code: string): boolean {
  return /[hs]/i.test(lettersOf(code)) && !isDateFormat(code)
}

/** For what several values come to: hours go on after midnight, "25:30" instead of "1:30". */
export function formatOfSum(code: string): string {
  return isTimeFormat(code) ? code.replace(/\[?h+\]?/i, '[h]').replace(/\s*(?:AM\/PM|A\/P)/i, '') : code
}

/** Tells the decimals that the other one leaves out, and is the same but for that. */
export function isFinerFormat(code: string | undefined, than: string | undefined): boolean {
  return code !== than && code?.replace('.00', '') === than
}

/** Any part of a date or a time. */
export function showsTime(code: string): boolean {
  return /[dmyhs]/i.test(lettersOf(code))
}

function lettersOf(code: string): string {
  return code.replaceAll(/"[^"]*"|\\.|\[[^\]hms]*\]|General/gi, '')
}

/** The format of a text whose parts are all alike. */
export function formatOfText({
  bold,
  italic,
  underline,
  strikethrough,
  fontColor,
  fontFamily,
  fontSize,
}: CellStyle): Omit<RichRun, 'text'> {
  return {
    bold,
    italic,
    underline,
    strikethrough,
    ...(fontColor && { color: fontColor }),
    ...(fontFamily && { family: fontFamily }),
    ...(fontSize && { size: fontSize }),
  }
}

/** Runs that say nothing of their look have that of their cell. */
export function runsIn(style: CellStyle, runs: readonly StoredRun[]): readonly RichRun[] {
  return runs.map(run => ('bold' in run ? run : { ...formatOfText(style), ...run }))
}
