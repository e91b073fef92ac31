// Copying and pasting whole slides in their list, across decks too. Letters and other programs get what stands on them.

import type { SlideBundle } from '../../../main/hosts/slides/channels'
import { isOtherTextField } from '../../editor'
import { cutSlides, pasteSlides } from '../deck/slide-edits'
import { ownNodes } from '../deck/nodes'
import type { DeckEditor } from '../deck/deck-editor'
import type { SlidesDesk } from '../desk/desk'
import { copiedHtml, copiedLines } from './copied-html'
import { copyWhenThere } from './late-copy'

export const SLIDES = 'application/x-slides'

/** What every slide has at its lower edge says nothing elsewhere. */
const AT_THE_EDGE = ['dt', 'ftr', 'sldNum']

interface CopiedSlides {
  bundles: SlideBundle[]
  html: string
  plain: string
}

/** Answers what ends it. */
export function listenForSlides({ editor, view }: SlidesDesk, list: HTMLElement): () => void {
  /** The slide that stands where others were cut: they come back before it, as long as nobody goes elsewhere. */
  let gap: Awaited<ReturnType<typeof cutSlides>>
  // Without selected words the events go to the whole page, whatever has the focus.
  const isOurs = (): boolean => list.contains(document.activeElement) && !(document.activeElement instanceof HTMLInputElement)

  const copy = async (isCut: boolean): Promise<void> => {
    // Others may be selected by the time the host answers.
    const { slideIds } = editor.snapshot
    const isCopied = await copyWhenThere(async () => {
      const { bundles, html, plain } = await copiedSlides(editor, slideIds)
      return data => {
        data.setData(SLIDES, JSON.stringify(bundles))
        data.setData('text/html', html)
        data.setData('text/plain', plain)
      }
    })
    if (isCut && isCopied) gap = await cutSlides(editor, slideIds)
  }
  const onCopy = (event: ClipboardEvent): void => {
    if (!isOurs()) return
    event.preventDefault()
    void editor.bring(() => copy(event.type === 'cut'))
  }
  const onPaste = (event: ClipboardEvent): void => {
    const slides = event.clipboardData!.getData(SLIDES)
    if (!slides || isOtherTextField(event.target) || document.querySelector('.ui-dialog')) return
    event.preventDefault()
    const side = gap?.slideId === editor.snapshot.slideId ? gap?.side : 'behind'
    void editor.bring(() => pasteSlides(editor, JSON.parse(slides), 'deck', side)).then(pasted => view.change({ pasted }))
  }
  const endWatch = editor.store.watch(
    ({ slideId }) => slideId,
    slideId => slideId !== gap?.slideId && (gap = undefined),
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

async function copiedSlides(editor: DeckEditor, slideIds: readonly string[]): Promise<CopiedSlides> {
  const [bundles, shown] = await Promise.all([editor.api.copySlides([...slideIds]), editor.slides.readAll(slideIds)])
  const contents = shown.map(async ({ slide }, index) => {
    const nodes = ownNodes(slide).filter(node => !('placeholder' in node && AT_THE_EDGE.includes(node.placeholder ?? '')))
    const { slideXml, rels, ...parts } = bundles[index]!
    // The charts in the order in which they stand there.
    const inOrder = rels.toSorted((a, b) => slideXml.indexOf(`"${a.id}"`) - slideXml.indexOf(`"${b.id}"`))
    return { html: await copiedHtml(nodes, [{ ...parts, rels: inOrder }]), plain: copiedLines(nodes) }
  })
  const written = await Promise.all(contents)
  return { bundles, html: written.map(({ html }) => html).join(''), plain: written.map(({ plain }) => plain).join('\n') }
}
