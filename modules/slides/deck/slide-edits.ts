// New, copied, moved and deleted slides.

import type { EditOp, OfferedLayout, SlideBundle } from '../../../main/hosts/slides/channels'
import { dataUrlOf } from '../../clipboard'
import type { DeckEditor } from './deck-editor'

/** Behind the slide that is shown, which gives way to the new one. */
export async function addSlide(editor: DeckEditor, layoutPath?: string): Promise<void> {
  const { slideId } = editor.snapshot
  if (slideId === undefined) return addFirstSlide(editor, layoutPath)
  await editor.bring(async () => {
    const path = layoutPath ?? (await nextLayout(editor, slideId))
    const op = path === undefined ? { op: 'addBlankSlide' } : { op: 'addSlideWithLayout', layoutPath: path }
    await editAndShow(editor, slideId, { ...op, target: { slide: slideId } })
  })
}

/** A title slide, unless another layout is wanted. The editor shows it by itself. */
async function addFirstSlide(editor: DeckEditor, layoutPath?: string): Promise<void> {
  const layouts = layoutPath === undefined ? await editor.api.readLayouts() : []
  const path = layoutPath ?? (layouts.find(isForTitles) ?? layouts[0])?.path
  await editor.edit([path === undefined ? { op: 'addBlankSlide' } : { op: 'addSlideWithLayout', layoutPath: path }])
}

/** The same again. But nobody wants two title slides in a row, or more of the empty slide with which a deck begins. */
async function nextLayout({ api, shown }: DeckEditor, slideId: string): Promise<string | undefined> {
  const [layouts, details] = await Promise.all([api.readLayouts(), api.readSlideDetails(slideId)])
  const layout = layouts.find(({ path }) => path === details?.layoutPath)
  const isStart = (layout && isForTitles(layout)) || shown?.slide.nodes.length === 0
  const next = isStart ? layouts.find(({ layoutType }) => layoutType === 'obj') : undefined
  return (next ?? layout)?.path
}

/** Some programs call such a layout one for texts. */
function isForTitles({ layoutType, placeholders }: OfferedLayout): boolean {
  return layoutType === 'title' || (layoutType === 'tx' && placeholders.some(({ type }) => type === 'subTitle'))
}

/** The same slide again, with its places to be written in anew. */
export async function addSameSlide(editor: DeckEditor, clearText: boolean): Promise<void> {
  const { slideId } = editor.snapshot
  if (slideId !== undefined) await editAndShow(editor, slideId, { op: 'duplicateSlide', target: { slide: slideId }, clearText })
}

/** What is written moves to the places that the new layout has for it. */
export async function changeLayout(editor: DeckEditor, layoutPath: string): Promise<void> {
  const ops = editor.snapshot.slideIds.flatMap((slide): EditOp[] => [
    { op: 'setSlideLayout', target: { slide }, layoutPath },
    { op: 'setSlideLayout', target: { slide } },
  ])
  await editor.edit(ops)
}

export async function duplicateSlides(editor: DeckEditor): Promise<void> {
  const { slideIds } = editor.snapshot
  const last = slideIds.at(-1)
  if (last === undefined) return
  if (slideIds.length === 1) return editAndShow(editor, last, { op: 'duplicateSlide', target: { slide: last } })
  await editor.edit(slideIds.map(slide => ({ op: 'duplicateSlide', target: { slide } })))
}

export async function deleteSlides(editor: DeckEditor, slideIds = editor.snapshot.slideIds): Promise<void> {
  await editor.bring(() => editor.edit(slideIds.map(slide => ({ op: 'deleteSlide', target: { slide } }))))
}

/** Beside the slide that is shown; `first` is before it, in its section. */
type Side = 'behind' | 'before' | 'first'

/** Answers the slide that took their place, and on which side of it they come back. Nothing where none follows. */
export async function cutSlides(editor: DeckEditor, slideIds: readonly string[]): Promise<{ slideId: string; side: Side } | undefined> {
  const { slides, sections } = editor.snapshot.deck
  const last = slides.findLastIndex(({ id }) => slideIds.includes(id))
  const [cut, next] = [slides[last]?.id, slides[last + 1]?.id]
  const areTogether = sections.some(section => [cut, next].every(id => id !== undefined && section.slideIds.includes(id)))
  await deleteSlides(editor, slideIds)
  return next === undefined ? undefined : { slideId: next, side: areTogether ? 'first' : 'before' }
}

/** `arrange` answers the slides in their new order, from the one that they have by then. Keys behind it are meant for that, too. */
export async function moveSlides(
  editor: DeckEditor,
  arrange: (order: readonly string[]) => readonly string[],
  moved: readonly string[],
): Promise<void> {
  const move = (slides: readonly { id: string }[]): EditOp[] => {
    const order = slides.map(({ id }) => id)
    const next = arrange(order)
    // No other slide may change its place: it would change its section.
    return next.toReversed().flatMap((slide): EditOp | [] => {
      if (!moved.includes(slide)) return []
      const from = order.indexOf(slide)
      order.splice(from, 1)
      const behind = next[next.indexOf(slide) + 1]
      const to = behind === undefined ? order.length : order.indexOf(behind)
      order.splice(to, 0, slide)
      return to === from ? [] : { op: 'moveSlide', target: { slide }, to }
    })
  }
  await editor.bring(() => editor.editOrder(move))
}

export async function toggleHidden(editor: DeckEditor): Promise<void> {
  const { slideIds } = editor.snapshot
  await editor.editOrder(slides => {
    const hidden = !slides.some(({ id, isHidden }) => slideIds.includes(id) && isHidden)
    return slideIds.map(slide => ({ op: 'setHidden', target: { slide }, hidden }))
  })
}

/** In the look of this deck, in their own, or as pictures. */
export type PasteMode = 'deck' | 'source' | 'picture'

export interface PastedSlides {
  bundles: readonly SlideBundle[]
  /** The slide that was shown. */
  beside: string | undefined
  side: Side
  mode: PasteMode
  step: string
  /** The state of the deck right after it. */
  state: number
}

/** Beside the slide that is shown. Answers what `pasteAgain` takes. */
export async function pasteSlides(
  editor: DeckEditor,
  bundles: readonly SlideBundle[],
  mode: PasteMode = 'deck',
  side: Side = 'behind',
): Promise<PastedSlides | undefined> {
  const { slideId } = editor.snapshot
  const areSlides = mode !== 'picture' || bundles.length > 1
  const pictures = mode === 'picture' ? await Promise.all(bundles.map(bundle => drawnSlide(editor, bundle))) : []
  const step = editor.newStep()
  let beside = slideId
  let at = -1
  const result = await editor.editOrder(slides => {
    // One that was just deleted has given way to another.
    if (!slides.some(({ id }) => id === slideId)) beside = editor.snapshot.slideId
    const shownAt = slides.findIndex(({ id }) => id === beside)
    at = Math.max(shownAt - Number(side !== 'behind'), mode === 'picture' ? 0 : -1)
    if (mode !== 'picture') {
      // They get into the section of the slide behind which they are pasted. That one then goes behind them.
      const isFirst = side === 'first' && beside !== undefined
      const pasting = bundles.map((bundle, index) => ({ op: 'pasteSlide', afterIndex: at + Number(isFirst) + index, mode, bundle }))
      return isFirst ? [...pasting, { op: 'moveSlide', target: { slide: beside! }, to: shownAt + bundles.length }] : pasting
    }
    const ops = pictures.map((png): EditOp[] => {
      const picture = { op: 'pasteSlide', mode, png }
      // One lies on the slide that is shown; several would hide each other there.
      if (!areSlides) return [{ ...picture, afterIndex: shownAt }]
      return [
        { op: 'addBlankSlide', target: { slide: at } },
        { ...picture, afterIndex: at + 1 },
      ]
    })
    return ops.toReversed().flat()
  }, step)
  if (!result.applied) return undefined
  const pasted = editor.snapshot.deck.slides.slice(at + 1, at + 1 + bundles.length).map(({ id }) => id)
  if (!areSlides && beside !== undefined) editor.selectCreated(beside, result)
  else if (pasted[0] !== undefined) editor.showSlide(pasted[0], pasted)
  return { bundles, beside, side, mode, step, state: editor.snapshot.deck.state }
}

async function drawnSlide({ api }: DeckEditor, bundle: SlideBundle): Promise<string | undefined> {
  const png = await api.drawCopiedSlide(bundle)
  return png ? (await dataUrlOf(new Blob([new Uint8Array(png)]))).split(',')[1] : undefined
}

/** Takes the paste back. Nothing when it is not the last change any more: what was typed may have been on its way. */
export async function pasteAgain(
  editor: DeckEditor,
  { bundles, beside, side, step }: PastedSlides,
  mode: PasteMode,
): Promise<PastedSlides | undefined> {
  if (!(await editor.undoLast(step))) return undefined
  if (beside !== undefined) editor.showSlide(beside)
  return pasteSlides(editor, bundles, mode, side)
}

/** The section begins with the first of the selected slides. Answers its id. */
export async function addSection(editor: DeckEditor, name: string, defaultName: string): Promise<string | undefined> {
  const { slideIds, deck } = editor.snapshot
  const atSlideIndex = deck.slides.findIndex(({ id }) => slideIds.includes(id))
  if (atSlideIndex < 0) return undefined
  // The slides before the first section are one too, which would have an English name without this.
  const isFirst = deck.sections.length === 0 && atSlideIndex > 0
  const before: EditOp[] = isFirst ? [{ op: 'addSection', atSlideIndex: 0, name: defaultName }] : []
  await editor.edit([...before, { op: 'addSection', atSlideIndex, name }])
  return editor.snapshot.deck.sections.find(section => section.slideIds[0] === deck.slides[atSlideIndex]!.id)?.id
}

/** The new slide stands behind `id`. */
function editAndShow(editor: DeckEditor, id: string, op: EditOp): Promise<void> {
  return editor.bring(async () => {
    const { applied } = await editor.edit([op])
    if (!applied) return
    const { slides } = editor.snapshot.deck
    const next = slides[slides.findIndex(slide => slide.id === id) + 1]
    if (!next) return
    editor.showSlide(next.id)
    await editor.readShown()
  })
}
