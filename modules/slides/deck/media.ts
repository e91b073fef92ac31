// Pictures, films, sounds and models.

import { errorText } from '../../../common'
import { dataUrlOf, keptPicture } from '../../shared'
import type { SlidesDesk } from '../view/desk'
import { drawnAsPng } from './answer-host'
import { insertInMiddle } from './inserting'

const PICTURE_SHARE = 0.6
/**
 * In pixels of the slide, as for pictures. A recording is never decoded here, so its own size
 * plays no part: each film starts in the same 16:9 box.
 */
const RECORDINGS = { video: { w: 768, h: 432 }, audio: { w: 307, h: 65 } }

/** As large as it is, unless that is too much for the slide. */
export async function insertPicture(desk: SlidesDesk, file: Blob): Promise<void> {
  const { shown } = desk.editor
  if (!shown) return
  // Size, bytes and extension below must all come from this converted blob, not from `file`, or
  // they could contradict each other.
  const picture = file.type === 'image/tiff' ? await drawnAsPng(file) : await keptPicture(file)
  const { width, height } = await createImageBitmap(picture)
  const bytes = await dataUrlOf(picture)
  const { widthPx, heightPx, scale } = shown.slide
  // `scale` keeps one picture pixel at one unscaled slide pixel, so small pictures are not blown
  // up. At scale 1 on 1280 × 720, one of 2000 × 1000 gets min(1, 0.384, 0.432) and becomes 768 ×
  // 384.
  const factor = Math.min(scale, (widthPx * PICTURE_SHARE) / width, (heightPx * PICTURE_SHARE) / height)
  await insertInMiddle(desk, { w: width * factor, h: height * factor }, offset => ({
    op: 'addPicture',
    bytes,
    ext: pictureExtension(picture),
    offset,
  }))
}

export function pictureExtension({ type }: Blob): string {
  return type.split('/')[1]!.replace('jpeg', 'jpg')
}

/** Pictures, films and sounds that somebody drops on the slide. False when there are none among the files. */
export function insertDropped(desk: SlidesDesk, files: readonly File[]): boolean {
  const usable = files.filter(({ type }) => /^(?:image|video|audio)\//.test(type))
  // Runs on after the answer, which the caller gets at once. The first failure ends the loop, so
  // later files are left out.
  void (async () => {
    for (const file of usable) await (file.type.startsWith('image/') ? insertPicture(desk, file) : insertRecording(desk, file))
  })().catch(error => desk.editor.store.change({ refusal: errorText(error) }))
  return usable.length > 0
}

async function insertRecording(desk: SlidesDesk, file: File): Promise<void> {
  const kind = file.type.startsWith('video/') ? 'video' : 'audio'
  const bytes = new Uint8Array(await file.arrayBuffer())
  const ext = file.name.split('.').at(-1)!.toLowerCase()
  await insertInMiddle(desk, RECORDINGS[kind], offset => ({ op: 'addMedia', kind, bytes, ext, name: file.name, offset }))
}

/** From a file that the host asks for. */
export async function insertMedia({ api, editor, text }: SlidesDesk, kind: 'video' | 'audio' | 'model'): Promise<void> {
  // Taken before the wait, so the host gets the slide that was current at the call.
  const { slideId } = editor.snapshot
  if (slideId === undefined) return
  text.close()
  const result = await api.insertMedia(slideId, kind)
  await editor.readShown()
  editor.selectCreated(result)
}
