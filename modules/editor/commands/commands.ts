// What an editor can do, told once: toolbar, menus, context menus, keys and the list of shortcuts all draw from its table.

import type { ReactNode } from 'react'
import { PLATFORM, createI18n, type Lang, type StringTables, type TextParams } from '../../../common'
import { applyTyped } from '../../../page/ui'
import { fieldWithKeys } from '../../../runtime/page-keys'
import { chordOf, chordsOf, isTextEditing } from '../../../runtime/shortcuts'
import { isOtherTextField } from '../frame/regions'
import type { Observed } from '../store'

/** `Now` is what tells whether a command works and what is switched on. */
export interface CommandRow<Key extends string, Now extends object> {
  text: Key
  params?: TextParams
  icon?: ReactNode
  /** As menus write it: "Control+Shift+S". Those after the first do the same, and are not shown. */
  shortcut?: string | readonly string[]
  /** Answers its work, where somebody waits for the end of that. */
  run: () => unknown
  /** For what is switched on and off. */
  isOn?: (now: Now) => boolean
  /** Without it the command always works. */
  isUsable?: (now: Now) => boolean
  /** Says so in the screen tip of the button that does not work, where that is no matter of course. */
  whyNot?: (now: Now) => Key | undefined
  /** A dialog asks for more first. */
  asksMore?: boolean
}

export interface Command {
  readonly icon: ReactNode
  readonly shortcuts: readonly string[]
  readonly asksMore: boolean
  readonly state: Observed<CommandState>
  words(lang: Lang): string
  whyNot(lang: Lang): string | undefined
  /** Does nothing while the command does not work. */
  run(): unknown
}

export interface CommandState {
  /** Missing for what is not switched on and off. */
  isOn: boolean | undefined
  isUsable: boolean
}

export type Commands<Name extends string = string> = Readonly<Record<Name, Command>>

const UNDO = /^Control\+(?:Shift\+)?[zy]$/i

export function commandsOf<Name extends string, Key extends string, Now extends object>(
  texts: StringTables<Key>,
  observed: Observed<Now>,
  rows: Readonly<Record<Name, CommandRow<Key, Now>>>,
): Commands<Name> {
  const translate = createI18n(texts)
  const commandOf = (row: CommandRow<Key, Now>): Command => {
    const { text, params, icon, shortcut = [], run, isOn, isUsable, whyNot, asksMore = false } = row
    const state = {
      get snapshot() {
        return { isOn: isOn?.(observed.snapshot), isUsable: isUsable?.(observed.snapshot) ?? true }
      },
      subscribe: (listener: () => void) => observed.subscribe(listener),
    }
    return {
      icon,
      shortcuts: [shortcut].flat(),
      asksMore,
      state,
      words: lang => translate(lang, text, params),
      whyNot(lang) {
        const reason = state.snapshot.isUsable ? undefined : whyNot?.(observed.snapshot)
        return reason && translate(lang, reason)
      },
      run: () => state.snapshot.isUsable && run(),
    }
  }
  return Object.fromEntries(Object.entries<CommandRow<Key, Now>>(rows).map(([name, row]) => [name, commandOf(row)])) as Commands<Name>
}

/**
 * Carries out the command whose key was pressed; true when there is one. Keys without Control or Alt, such as Tab and Delete, belong to
 * what has the focus, which hears them itself; F1 to F12 do not.
 */
export function runByKey(commands: Commands, event: KeyboardEvent): boolean {
  const chords = chordsOf(event, PLATFORM === 'mac').filter(chord => /^(?:Control|Alt)\+|^(?:Shift\+)?F\d/.test(chord))
  if (
    chords.length === 0 ||
    (chords.some(isTextEditing) &&
      isForField(
        event.target,
        chords.some(chord => UNDO.test(chord)),
      ))
  )
    return false
  const command = Object.values(commands).find(({ shortcuts }) => shortcuts.some(shortcut => chords.includes(chordOf(shortcut))))
  if (!command) return false
  applyTyped()
  command.run()
  return true
}

/** What may be done while a dialog lies over the document: that stays as it is. */
const READS = /^(?:save(?:-as)?|export-.+|print)$/

/**
 * What the menu bar asks for, also for the keys that come by way of it. It knows neither dialogs nor fields: its "Undo" is for the one that
 * has the keyboard, where there is one.
 */
export function answerMenu<Name extends string>(
  api: { onCommand(hear: (name: Name) => void): () => void },
  answers: Partial<Record<Name, () => unknown>>,
): () => void {
  return api.onCommand(name => {
    const field = name === 'undo' || name === 'redo' ? fieldWithKeys() : null
    if (isForField(field, true)) whenFocused(field!, () => document.execCommand(name))
    else if (READS.test(name) || !document.querySelector('.ui-dialog')) answers[name]?.()
  })
}

function whenFocused(field: Element, act: () => void): void {
  if (field === document.activeElement) act()
  else field.addEventListener('focusin', act, { once: true })
}

/** A field that acts at once has nothing of its own to take back once it has acted: that is for the document. */
function isForField(target: EventTarget | null, isUndo: boolean): boolean {
  return isOtherTextField(target) && !(isUndo && target instanceof HTMLElement && target.dataset['applied'] !== undefined)
}
