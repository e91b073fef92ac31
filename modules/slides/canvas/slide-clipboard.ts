// Copying and pasting whole slides in their list, across decks too.

import type { SlideBundle } from '../../../main/hosts/slides/channels'
import { isOtherTextField } from '../../editor'
import { cutSlides, pasteSlides } from '../deck/slide-edits'
import type { SlidesDesk } from '../desk/desk'

export const SLIDES = 'application/x-slides'

/** Answers what ends it. */
export function listenForSlides({ editor, view }: SlidesDesk, list: HTMLElement): () => void {
  /** As with elements: they are fetched, and copied again. */
  let fetched: SlideBundle[] | undefined
  /** The slide that stands where others were cut: they come back before it, as long as nobody goes elsewhere. */
  let gap: string | undefined
  // Without selected words the events go to the whole page, whatever has the focus.
  const isOurs = (): boolean => list.contains(document.activeElement) && !(document.activeElement instanceof HTMLInputElement)

  const copy = async (isCut: boolean): Promise<void> => {
    // Others may be selected by the time the host answers.
    const { slideIds } = editor.snapshot
    fetched = await editor.api.copySlides([...slideIds])
    document.execCommand('copy')
    if (isCut) gap = await cutSlides(editor, slideIds)
  }
  const onCopy = (event: ClipboardEvent): void => {
    if (!fetched && !isOurs()) return
    event.preventDefault()
    if (!fetched) return void copy(event.type === 'cut')
    event.clipboardData!.setData(SLIDES, JSON.stringify(fetched))
    fetched = undefined
  }
  const onPaste = (event: ClipboardEvent): void => {
    const slides = event.clipboardData!.getData(SLIDES)
    if (!slides || isOtherTextField(event.target) || document.querySelector('.ui-dialog')) return
    event.preventDefault()
    const isGap = gap !== undefined && gap === editor.snapshot.slideId
    void pasteSlides(editor, JSON.parse(slides), 'deck', isGap ? 'before' : 'behind').then(pasted => view.change({ pasted }))
  }
  const endWatch = editor.store.watch(
    ({ slideId }) => slideId,
    slideId => slideId !== gap && (gap = undefined),
  )
  const ending = new AbortController()
  const { signal } = ending
  for (const type of ['copy', 'cut'] as const) document.addEventListener(type, onCopy, { signal })
  document.addEventListener('paste', onPaste, { signal })
  return () => {
    endWatch()
    ending.abort()
  }
}
