// Masters and layouts in the place of the slides, to be edited like them.

import type { SlidesDesk } from '../desk/desk'
import { finishWork } from './open-deck'

/** Begins with the layout of the slide that is shown. */
export async function openLayouts(desk: SlidesDesk): Promise<void> {
  const { api, editor, text } = desk
  await finishWork(desk)
  text.close()
  const { slideId } = editor.snapshot
  const { masters } = await api.readDeckDetails()
  const layout = slideId === undefined ? undefined : (await api.readSlideDetails(slideId))?.layoutPath
  const first = masters.find(({ partPath }) => partPath === layout) ?? masters[0]
  if (!first) return
  editor.store.change({ parts: masters, slideBefore: slideId })
  editor.showSlide(first.partPath)
}

export function closeLayouts({ editor, text }: SlidesDesk): void {
  text.close()
  editor.store.change({ parts: undefined })
  const { order, snapshot } = editor
  editor.showSlide(order.find(id => id === snapshot.slideBefore) ?? order[0])
}
