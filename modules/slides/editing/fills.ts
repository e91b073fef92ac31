// What elements and slides are filled with.

import type { EditOp, PickedPicture } from '../../../main/hosts/slides/channels'
import type { DeckEditor } from '../deck/deck-editor'
import { targetOf } from '../deck/nodes'
import { restyleSelected } from '../deck/selected'

/** A picture may still have to be picked and read. It is for what is selected now. */
export type FillChoice =
  | { kind: 'none' }
  | { kind: 'solid'; color: string }
  | GradientChoice
  | { kind: 'image'; picture: Promise<PickedPicture | null> }

export interface GradientChoice {
  kind: 'gradient'
  stops: readonly { pos: number; color: string }[]
  angleDeg: number
  /** From the middle to the edges. */
  isRadial: boolean
}

export async function fillSelected(editor: DeckEditor, choice: FillChoice): Promise<void> {
  if (choice.kind === 'image') {
    const { shown, selection } = editor
    const ops = selection.map(found => ({ op: 'setImageFill', ...targetOf(shown!.id, found) }))
    return fillWithPicture(editor, ops, choice.picture)
  }
  await restyleSelected(editor, { kind: 'fill', fill: fillField(choice) })
}

/** Without a fill of its own a slide shows that of its layout. */
export async function fillSlides(editor: DeckEditor, choice: FillChoice): Promise<void> {
  const { slideIds } = editor.snapshot
  const background = (fields: object): EditOp[] => slideIds.map(slide => ({ op: 'setBackground', target: { slide }, ...fields }))
  switch (choice.kind) {
    case 'none':
      await editor.edit(background({ kind: 'reset' }))
      break
    case 'solid':
      await editor.edit(background(choice))
      break
    case 'gradient': {
      const { stops, angleDeg, isRadial: radial } = choice
      await editor.edit(background({ kind: 'gradient', from: stops[0]!.color, to: stops.at(-1)!.color, angleDeg, radial }))
      break
    }
    case 'image':
      await fillWithPicture(editor, background({ kind: 'image' }), choice.picture)
  }
}

function fillField(choice: Exclude<FillChoice, { kind: 'image' }>): unknown {
  if (choice.kind === 'none') return 'none'
  if (choice.kind === 'solid') return choice.color
  const { stops, angleDeg, isRadial } = choice
  return isRadial ? { stops, path: 'circle' } : { stops, angle: angleDeg * 60_000 }
}

/** The picture is in the deck once, however many show it. */
async function fillWithPicture(editor: DeckEditor, ops: readonly EditOp[], picking: Promise<PickedPicture | null>): Promise<void> {
  const picture = await picking
  if (!picture) return
  const step = editor.newStep()
  let source: object = { bytes: picture.bytes, ext: picture.ext }
  for (const op of ops) {
    const { records } = await editor.edit([{ ...op, source }], step)
    const mediaPath = (records?.[0]?.after as { mediaPath?: string } | undefined)?.mediaPath
    if (mediaPath !== undefined) source = { mediaPath }
  }
}
