// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { playDeck } from '../../../test/fakes/played-deck'
import type { DeckState } from '../../../main/hosts/slides/channels'
import { createCanvasState, type SlidesDesk } from '../desk/desk'
import type { Pointer } from './pointer'
import { pressHandle } from './press-handle'

// Runs the real pressHandle against a played host whose undo history is `steps`. In the first
// round the host takes the edit, in the second it refuses it; both must end with 'words' alone.
test('Escape takes back what the drag of a handle has changed, and nothing that was done before', async () => {
  const box = { x: 100, y: 50, w: 400, h: 300, rotationDeg: 0 }
  const drawing = JSON.stringify({ nodes: [{ id: 'e', type: 'shape', sourceId: 'e', box }], widthPx: 1280, heightPx: 720, scale: 1 })
  const steps: (string | undefined)[] = ['words']
  let isRefused = false
  const { editor } = playDeck({ size: { cx: 12_192_000, cy: 6_858_000 }, slides: [{ id: 's_1', version: 1 }] } as DeckState, {
    readSlides: async ([id]) => [{ id: id!, version: 1, drawing }],
    edit: async ({ step }) => {
      // The edits of one drag share a step, so a step that is already on top is not pushed again.
      if (!isRefused && steps.at(-1) !== step) steps.push(step)
      return { applied: !isRefused }
    },
    // A named step is popped only from the top. After a refused edit 'words' is on top, so undoing
    // the drag's step returns false and leaves it.
    undo: async step => (step === undefined || steps.at(-1) === step) && steps.pop() !== undefined,
  })
  await expect.poll(() => editor.shown).toBeDefined()
  editor.select(['e'])
  const text = { settle: async () => undefined, refresh: async () => undefined }
  const desk = { editor, text, canvas: createCanvasState() } as unknown as SlidesDesk
  const at = { between: () => ({ x: 20, y: 20 }), screenPx: (px: number) => px } as unknown as Pointer
  for (const isOver of [false, true]) {
    isRefused = isOver
    pressHandle(desk, editor.shown!, at, new PointerEvent('pointerdown'), '1 1')
    window.dispatchEvent(new PointerEvent('pointermove', { clientX: 20, clientY: 20 }))
    await expect.poll(() => steps.length).toBe(isOver ? 1 : 2)
    window.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' }))
    // The drag's end clears `dragged` after the undo was waited for, so `steps` is settled by
    // then.
    await expect.poll(() => desk.canvas.snapshot.dragged).toBeUndefined()
    expect(steps).toEqual(['words'])
  }
})
