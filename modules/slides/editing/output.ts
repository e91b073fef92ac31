// Decks as files and on paper, made by the host.

import { textsOf, failureText } from '../../../page/strings'
import { longTask } from '../../shared'
import { SLIDES_STRINGS, type SlidesKey } from '../strings'
import type { SlidesDesk } from '../desk/desk'
import { finishWork } from './open-deck'

/** With what is just being typed. */
export async function output(desk: SlidesDesk, title: SlidesKey, write: () => Promise<unknown>): Promise<void> {
  await finishWork(desk)
  await longTask(textsOf(SLIDES_STRINGS)(title), write).catch(error => desk.editor.store.change({ refusal: failureText(error) }))
}
