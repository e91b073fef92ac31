// Pictures, films, sounds and models.

import { imageTypeOf } from '../../../common'
import type { RenderSlide } from '../../../main/slides/render/channels'
import { pictureSize } from '../../../main/office-graphics/pictures'
import type { PickedPicture } from '../../../main/hosts/slides/channels'
import { dataUrlOf, keptPicture, uprightPicture, pictureFailureText } from '../../clipboard'
import type { SlidesDesk } from '../desk/desk'
import { drawnAsPng } from '../deck/answer-host'
import { insertInMiddle, placeHere, type InsertPlace, type Wanted } from './inserting'
import { boxOnSlide, targetOf, type FoundNode } from '../deck/nodes'
import { placingOps, type Placed } from '../deck/scripts'
import { editSelection } from '../deck/selected'

const PICTURE_SHARE = 0.6
/** How much may be cut off a new picture that takes the place of another. Much of a logo must not be missing. */
const MOST_CUT_OFF = 0.3
const RECORDINGS = { video: { w: 768, h: 432 }, audio: { w: 307, h: 65 } }

/** From a file that the host asks for. Nothing when the user cancels. */
export async function pickPicture({ api }: Pick<SlidesDesk, 'api'>): Promise<PickedPicture | null> {
  const picked = await api.pickPicture()
  if (!picked) return null
  const upright = await uprightPicture(new Blob([new Uint8Array(picked.bytes)], { type: imageTypeOf(picked.ext) ?? '' }))
  return { ...picked, bytes: new Uint8Array(await upright.arrayBuffer()) }
}

/** As large as it is, unless that is too much for the slide. */
export async function insertPicture(desk: SlidesDesk, file: Blob, place: InsertPlace = placeHere(desk)): Promise<void> {
  const picture = file.type === 'image/tiff' ? await drawnAsPng(file) : await keptPicture(file)
  const { width, height } = await createImageBitmap(picture)
  const bytes = await dataUrlOf(picture)
  const sizeOn = ({ widthPx, heightPx, scale }: RenderSlide): Wanted => {
    const factor = Math.min(scale, (widthPx * PICTURE_SHARE) / width, (heightPx * PICTURE_SHARE) / height)
    return { w: width * factor, h: height * factor }
  }
  await insertInMiddle(desk, sizeOn, offset => ({ op: 'addPicture', bytes, ext: pictureExtension(picture), offset }), place)
}

/** The new picture covers the place of the old one. One of quite another shape is shown whole within it. */
export async function replaceSelectedPicture({ editor }: SlidesDesk, picking: Promise<PickedPicture | null>): Promise<void> {
  const { shown, selection } = editor
  const picture = await picking
  if (!picture) return
  const { bytes, ext } = picture
  const size = pictureSize(bytes)
  const isPicture = ({ node }: FoundNode): boolean => node.type === 'picture'
  const placed = (found: FoundNode): Placed | [] => (size && placedWhole(found, size)) ?? []
  await editSelection(
    editor,
    (found, now) => [
      ...placingOps(editor, now, found.filter(isPicture).flatMap(placed)),
      ...found.filter(isPicture).map(one => ({ op: 'replacePicture', ...targetOf(now.id, one), bytes, ext })),
    ],
    undefined,
    { shown, selection },
  )
}

/** Nothing for pictures that fill their box well, or have an outline of their own. */
function placedWhole(found: FoundNode, { width, height }: { width: number; height: number }): Placed | undefined {
  const box = boxOnSlide(found)
  const [across, down] = [box.w / width, box.h / height]
  const factor = Math.min(across, down)
  const cutOff = 1 - factor / Math.max(across, down)
  if (cutOff <= MOST_CUT_OFF || (found.node.type === 'picture' && found.node.clip)) return undefined
  const [w, h] = [width * factor, height * factor]
  return { found, box: { x: box.x + (box.w - w) / 2, y: box.y + (box.h - h) / 2, w, h } }
}

export function pictureExtension({ type }: Blob): string {
  return type.split('/')[1]!.replace('jpeg', 'jpg')
}

/** Pictures, films and sounds that somebody drops on the slide. False when there are none among the files. */
export function insertDropped(desk: SlidesDesk, files: readonly File[]): boolean {
  const place = placeHere(desk)
  const usable = files.filter(({ type }) => /^(?:image|video|audio)\//.test(type))
  void (async () => {
    for (const file of usable)
      await (file.type.startsWith('image/') ? insertPicture(desk, file, place) : insertRecording(desk, file, place))
  })().catch(error => desk.editor.store.change({ refusal: pictureFailureText(error) }))
  return usable.length > 0
}

async function insertRecording(desk: SlidesDesk, file: File, place: InsertPlace): Promise<void> {
  const kind = file.type.startsWith('video/') ? 'video' : 'audio'
  const bytes = new Uint8Array(await file.arrayBuffer())
  const ext = file.name.split('.').at(-1)!.toLowerCase()
  await insertInMiddle(desk, RECORDINGS[kind], offset => ({ op: 'addMedia', kind, bytes, ext, name: file.name, offset }), place)
}

/** From a file that the host asks for. */
export async function insertMedia({ api, editor, text }: SlidesDesk, kind: 'video' | 'audio' | 'model'): Promise<void> {
  const { slideId } = editor.snapshot
  if (slideId === undefined) return
  text.close()
  const result = await api.insertMedia(slideId, kind)
  await editor.readShown()
  editor.selectCreated(slideId, result)
}
