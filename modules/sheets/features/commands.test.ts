// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { KEEPS_PRESSES, TAKES_KEYS } from '../../../runtime/page-keys'
import { Store } from '../../editor'
import type { Desk } from '../desk/desk'
import { Turns } from '../selection/turns'
import { featureCommands } from './commands'

// Runs the note command while an earlier turn is unfinished, and checks that it holds back key
// presses, waits, and then takes the cell that is active by that time.
test('a note is for the cell to which the keys before it lead, and has what is typed behind it', async () => {
  const told: string[] = []
  for (const name of [KEEPS_PRESSES, TAKES_KEYS]) window.addEventListener(name, () => told.push(name))
  const [view, turns] = [new Store<{ atCell?: unknown }>({}), new Turns()]
  const snapshot = { selection: { active: 'A1' } }
  const desk = {
    view,
    turns,
    entry: { commit: () => true },
    editor: { snapshot, sheet: {}, book: { feature: () => undefined, fileSheet: () => undefined } },
  } as unknown as Desk
  let end = (): void => undefined
  // Keeps the turns taken until end is called, so the command has to queue.
  turns.take(() => new Promise<void>(resolve => (end = resolve)))
  featureCommands(desk).note.run()
  expect(told).toEqual([KEEPS_PRESSES])
  // Moved while the command waits: a place read too early would be A1.
  snapshot.selection.active = 'A2'
  end()
  await expect.poll(() => view.snapshot.atCell).toEqual({ kind: 'note', place: 'A2' })
  expect(told).toEqual([KEEPS_PRESSES, TAKES_KEYS])
})
