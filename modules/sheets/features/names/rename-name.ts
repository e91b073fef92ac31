// A name that is called otherwise: whatever uses it goes on doing so.

import { formulaWords, unquoteSheetName } from '../../../../main/xlsx/package'
import { loadSources, rewrittenFormulas, withFormulas, withRewrittenSources } from '../../editing/rewritten-formulas'
import type { SheetsEditor } from '../../editor/sheets-editor'
import { definedNames, nameNow } from '../../formula/defined-names'
import { withFeature } from '../../model/edits/features'
import type { Sheet } from '../../model/workbook'

/** `at`: its place among all names. */
export async function renameName(editor: SheetsEditor, at: number, name: string): Promise<void> {
  // The place is used again in the edit after the awaits, so the list must keep its order until
  // then.
  const { book } = editor
  const old = definedNames(book)[at]!
  await loadSources(book)
  const sheetNamed = (text: string): Sheet | undefined =>
    book.workbook.sheets.find(sheet => sheet.name.toLowerCase() === unquoteSheetName(text).toLowerCase())
  // A sheet's own name hides the workbook's of the same word. Only where the word leads to the
  // renamed one may it be rewritten.
  const isMeant = (sheet: Sheet): boolean => nameNow(book, old.name, sheet.id)?.sheetId === old.sheetId
  // Copies the formula piece by piece. "rate*2" renamed to "Fee" writes "Fee", moves done to 4 and
  // ends with "*2".
  const rewrite = (formula: string, home: Sheet): string => {
    let written = ''
    let done = 0
    let sheet: Sheet | undefined = home
    for (const { kind, from, to } of formulaWords(formula)) {
      // A word before "(" is a function and one before "[" is left alone too, even with spaces
      // between.
      const isName =
        kind === 'word' && formula.slice(from, to).toLowerCase() === old.name.toLowerCase() && !/^\s*[([]/.test(formula.slice(to))
      if (isName && sheet && isMeant(sheet)) {
        written += formula.slice(done, from) + name
        done = to
      }
      // A sheet's name counts for the next word only: in "Data!Rate+Rate" the second is looked up
      // from home again. An unknown sheet gives undefined, and its word stays.
      sheet = kind === 'sheet' ? sheetNamed(formula.slice(from, to - 1)) : home
    }
    return written + formula.slice(done)
  }
  const formulas = await rewrittenFormulas(editor, rewrite)
  // All goes into one edit.
  editor.edit(workbook => {
    const rewritten = withRewrittenSources(book, withFormulas(workbook, formulas), rewrite)
    const withRules = book.workbook.sheets.reduce((now, sheet) => {
      const rules = book.feature(sheet, 'conditionalFormats')
      const next = rules.map(rule => ({ ...rule, formulas: rule.formulas.map(formula => rewrite(formula, sheet)) }))
      // Sheets whose rules stay the same are not written.
      const isSame = next.every((rule, at) => rule.formulas.every((formula, place) => formula === rules[at]!.formulas[place]))
      return isSame ? now : withFeature(now, sheet.id, 'conditionalFormats', next)
    }, rewritten)
    // Taken after the rewriting, so formulas of other names that were changed there are kept.
    const names = withRules.names ?? definedNames(book)
    return { ...withRules, names: names.with(at, { ...names[at]!, name }) }
  })
}
