// Entries are held against protection and the rules of their cells.

import type { CellScalar, DataValidationRecord } from '../../../../main/xlsx/contract'
import type { Texts } from '../../../../page/strings'
import { showMessage } from '../../../../page/ui'
import type { SheetsEditor } from '../../editor/sheets-editor'
import { isTooLong, refusalOf } from '../../editing/guard'
import type { EntryCheck, EntryRefusal } from '../../entry/cell-entry'
import { withFeature } from '../../model/edits/features'
import type { Place } from '../../model/steps'
import { areaOf } from '../../model/selection'
import type { SheetsKey } from '../../strings'
import { REFUSAL_WORDS } from './refusal-words'
import { isAllowed, isAllowedLater, validationAt } from '../validation/allowed'

/**
 * Checks in order of weight: first whether the cells may be changed at all, then the length, then
 * the rule of the cell. `undefined` lets the entry in.
 */
export function entryCheck(editor: SheetsEditor, t: Texts<SheetsKey>): EntryCheck {
  // Title and text of the rule stand on two lines. A rule with neither gets the general words.
  const told = (rule: DataValidationRecord): string => [rule.errorTitle, rule.error].filter(Boolean).join('\n') || t('notAllowed')
  const judge = (rule: DataValidationRecord, isRight: boolean): EntryRefusal | undefined => {
    if (isRight || !rule.showErrorMessage) return undefined
    // Only `stop` refuses, and a rule without a style counts as that. Other styles show their
    // message and let the entry stand.
    if ((rule.errorStyle ?? 'stop') === 'stop') return { text: told(rule) }
    showMessage(told(rule))
    return undefined
  }
  return edits => {
    // There must be at least one edit. The first gives the content and the place for the rule,
    // while protection is checked for all.
    const { content, ...place } = edits[0]!
    const areas = edits.map(one => areaOf(one, one))
    const refusal = refusalOf(editor, areas) ?? (isTooLong(content?.value) ? 'too-long' : undefined)
    if (refusal) return { text: t(REFUSAL_WORDS[refusal]), ...(refusal === 'locked' && remedyFor(editor, t)) }
    const rule = validationAt(editor, place)
    // What a formula gives is no entry.
    if (!rule || !content || content.formula) return undefined
    // `undefined` means that it cannot be told yet. The entry is let in for now and judged again
    // below.
    const known = isAllowed(editor, rule, place, content.value)
    if (known === undefined) void judgeLater(rule, place, content.value)
    return judge(rule, known ?? true)
  }

  /** The rule needs the calculation, which needs the entry. One that is refused is taken back. */
  async function judgeLater(rule: DataValidationRecord, place: Place, value: CellScalar): Promise<void> {
    if (value === null || value === '') return
    // Lets the caller finish first, so that the workbook read next already holds the entry.
    await Promise.resolve()
    const { workbook } = editor.snapshot
    const refusal = judge(rule, await isAllowedLater(editor, rule, place, value))
    if (!refusal) return
    // Undoes only while nothing else has changed the workbook, since otherwise a later edit would
    // be taken back instead. The message comes in both cases.
    if (editor.snapshot.workbook === workbook) editor.undo()
    showMessage(refusal.text)
  }
}

function remedyFor(editor: SheetsEditor, t: Texts<SheetsKey>): Pick<EntryRefusal, 'remedy'> {
  const { book, sheet } = editor
  // A password guards it.
  if (book.fileSheet(sheet)?.sheetProtection?.hasPassword) return {}
  // Acts on the sheet that was open at the refusal, even if another one is open by then.
  const run = (): void => editor.edit(workbook => withFeature(workbook, sheet.id, 'isProtected', false))
  return { remedy: { words: t('unprotect'), run } }
}
