// All names of the workbook, each to be changed in its place.

import { Plus, Trash2 } from 'lucide-react'
import { isValidName } from '../../../../main/xlsx/features/names'
import { useStrings } from '../../../../page/strings'
import { AppliedText, Dropdown, Field, IconButton, PanelGroup, PanelRow, showMessage } from '../../../../page/ui'
import { useStore } from '../../../editor'
import type { Book } from '../../book/book'
import { faultOf } from '../../formula/tokens'
import type { DefinedName } from '../../model/workbook'
import { shownFormula, typedFormula } from '../operands'
import { SHEETS_STRINGS } from '../../strings'
import type { Desk } from '../../desk/desk'
import { RangeField } from '../RangeField'
import { definedNames } from '../../formula/defined-names'
import { nameSelection } from './name-selection'
import { renameName } from './rename-name'

/**
 * Every change first commits the entry that is open and is dropped when that fails. A name is
 * known by its place in the list, which the handlers pass on.
 */
export function NamesPanel({ desk }: { desk: Desk }) {
  const t = useStrings(SHEETS_STRINGS)
  const { editor, entry } = desk
  // The workbook may hold no list of its own; definedNames then supplies it, and the first change
  // stores the whole list.
  const names = useStore(editor, () => editor.book.workbook.names) ?? definedNames(editor.book)
  const change = (next: readonly DefinedName[]): void => {
    if (entry.commit()) editor.edit(workbook => ({ ...workbook, names: next }))
  }
  // Other than the changes below, a rename also rewrites formulas and is asynchronous, so it is
  // handed to desk.turns as a function.
  const rename = (at: number, text: string): void => {
    if (entry.commit()) desk.turns.take(() => renameName(editor, at, text))
  }
  const add = (): void => {
    if (entry.commit()) nameSelection(editor, freeName(names, t('name')))
  }
  // A name's own place is left out when looking for a double, so "rate" can become "Rate". Both
  // with and toSpliced copy the list, which leaves the stored one as it was.
  return (
    <>
      <PanelGroup title={t('wholeWorkbook')} aside={<IconButton size="small" icon={<Plus />} label={t('add')} onClick={add} />} />
      {names.map((name, at) => (
        <NameGroup
          key={at}
          desk={desk}
          name={name}
          isTaken={text =>
            isTable(editor.book, text) || names.some((other, place) => place !== at && isSame(other, { ...name, name: text }))
          }
          onRename={text => rename(at, text)}
          onChange={next => change(names.with(at, next))}
          onRemove={() => change(names.toSpliced(at, 1))}
        />
      ))}
    </>
  )
}

interface NameGroupProps {
  desk: Desk
  name: DefinedName
  isTaken: (text: string) => boolean
  onRename: (text: string) => void
  onChange: (name: DefinedName) => void
  onRemove: () => void
}

/**
 * Shows one name and checks what is typed; the panel above does the storing.
 */
function NameGroup({ desk, name, isTaken, onRename, onChange, onRemove }: NameGroupProps) {
  const t = useStrings(SHEETS_STRINGS)
  const { sheets } = useStore(desk.editor, ({ workbook }) => ({ sheets: workbook.sheets }))
  // The first check that fails shows its message, and nothing is renamed.
  const rename = (text: string): void => {
    if (!isValidName(text)) showMessage(t('nameInvalid'))
    else if (isTaken(text)) showMessage(t('nameDefined'))
    else onRename(text)
  }
  const setFormula = (text: string): boolean => {
    // typedFormula drops a leading "=", and the check puts one back, since faultOf is given a
    // whole formula. False refuses the text.
    const formula = typedFormula(text, desk.rules())
    if (formula === '' || faultOf(`=${formula}`)) return false
    onChange({ ...name, formula })
    return true
  }
  // A name for the whole workbook has no sheetId at all; picking the empty option therefore stores
  // this copy without the key.
  const { sheetId: _, ...everywhere } = name
  return (
    <PanelGroup title={name.name} aside={<IconButton size="small" icon={<Trash2 />} label={t('remove')} onClick={onRemove} />}>
      <PanelRow>
        <Field label={t('name')}>
          <AppliedText value={name.name} onApply={rename} />
        </Field>
        <Field label={t('validIn')}>
          <Dropdown
            ariaLabel={t('validIn')}
            value={name.sheetId ?? ''}
            options={[{ value: '', label: t('wholeWorkbook') }, ...sheets.map(sheet => ({ value: sheet.id, label: sheet.name }))]}
            onPick={sheetId => onChange(sheetId ? { ...name, sheetId } : everywhere)}
          />
        </Field>
      </PanelRow>
      <RangeField
        desk={desk}
        label={t('nameFormula')}
        namesSheet
        value={shownFormula(name.formula, desk.rules()).slice(1)}
        onApply={setFormula}
      />
    </PanelGroup>
  )
}

/**
 * Begins one past the number of names: with two names and the word "name" it tries "name_3", then
 * "name_4" if that is taken.
 */
function freeName(names: readonly DefinedName[], word: string): string {
  // Whatever is no letter or underscore, spaces and digits too, becomes "_": "my name" gives
  // "my_name".
  const base = word.replaceAll(/[^\p{L}_]/gu, '_')
  for (let number = names.length + 1; ; number++) {
    const name = `${base}_${number}`
    if (!names.some(other => other.name.toLowerCase() === name.toLowerCase())) return name
  }
}

/**
 * Tables on all sheets count, in any letter case. One without a name never matches.
 */
function isTable(book: Book, text: string): boolean {
  return book.workbook.sheets.some(sheet => book.feature(sheet, 'tables').some(({ name }) => name?.toLowerCase() === text.toLowerCase()))
}

/**
 * The same word may stand once for the workbook and once for each sheet, so the sheet is compared
 * too.
 */
function isSame(one: DefinedName, other: DefinedName): boolean {
  return one.name.toLowerCase() === other.name.toLowerCase() && one.sheetId === other.sheetId
}
