// Decks as files and on paper, made by the host.

import { output } from '../../editor'
import type { SlidesDesk } from '../desk/desk'
import { finishWork } from './open-deck'

/** With what is just being typed. */
export async function outputDeck(desk: SlidesDesk, title: Parameters<typeof output>[0], make: () => Promise<unknown>): Promise<void> {
  await finishWork(desk)
  await output(title, make)
}
