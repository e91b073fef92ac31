// Pictures, recordings and models that come from files.

import { readFile } from 'node:fs/promises'
import { basename } from 'node:path'
import { extensionOf, readWholeFile } from '../../../files'
import { tFiles } from '../../shared'
import type { SlideSize } from '../../../pptx/model'
import type { EditResult, PickedPicture } from '../channels'
import { sessionOf, type SlidesContext, type SlidesView } from '../context'
import { tSlides } from '../../../slides/texts'
import { drawModelPoster } from './model-poster'
import { unplayableAudioCodec } from './unplayable-audio'

const PICTURES = ['png', 'jpg', 'jpeg', 'gif', 'bmp', 'webp', 'tif', 'tiff']

/**
 * The keys double as the MediaKind type and as the choice of box in centred, so a new kind needs a
 * row in both, and its name among those that the insertMedia request accepts.
 */
const KINDS = {
  video: { title: 'dlgInsertVideo', filter: 'filterVideo', extensions: ['mp4', 'm4v', 'mov', 'webm', 'avi'] },
  audio: { title: 'dlgInsertAudio', filter: 'filterAudio', extensions: ['mp3', 'wav', 'm4a', 'aac', 'ogg'] },
  model: { title: 'dlgInsert3d', filter: 'filter3d', extensions: ['glb', 'gltf'] },
} as const

type MediaKind = keyof typeof KINDS

/**
 * Hands the bytes to the caller and leaves the deck as it is, unlike insertMedia, which makes the
 * edit itself. Null means that the dialog gave no path.
 */
export async function pickPicture({ shell }: SlidesContext): Promise<PickedPicture | null> {
  const filters = [{ name: tFiles('filterImages'), extensions: PICTURES }]
  const [path] = await shell.fileDialogs.open({ title: tFiles('dlgInsertImage'), filters })
  return path === undefined ? null : { name: basename(path), ext: extensionOf(path), bytes: await readFile(path) }
}

export async function insertMedia(context: SlidesContext, view: SlidesView, slideId: string, kind: MediaKind): Promise<EditResult> {
  const { shell } = context
  const { title, filter, extensions } = KINDS[kind]
  const [path] = await shell.fileDialogs.open({ title: tSlides(title), filters: [{ name: tSlides(filter), extensions }] })
  if (path === undefined) return { applied: false }
  const bytes = await readWholeFile(path, true)
  const ext = extensionOf(path)
  // The message is awaited, so the film goes in only after the warning has been dealt with.
  if (kind === 'video') await warnOfSilence(context, view, bytes, ext)
  const session = sessionOf(view)
  const element = { target: { slide: slideId }, bytes, ext, name: basename(path), offset: centred(session.describe().size, kind) }
  // A model carries a second picture, its poster, which is drawn before the change is sent. If the
  // drawing fails, the deck has not been touched.
  const op =
    kind === 'model'
      ? { op: 'addModel3d', ...element, poster: { bytes: await drawModelPoster(context, element.name), ext: 'png' } }
      : { op: 'addMedia', kind, ...element }
  return session.change('edit', { ops: [op] })
}

/** The film is inserted all the same: other programs play it. */
async function warnOfSilence({ shell }: SlidesContext, { page }: SlidesView, bytes: Uint8Array, ext: string): Promise<void> {
  // The track reader understands the box layout of the mp4 family only. An avi is warned about by
  // its extension alone, whatever it holds.
  const codec = ['mp4', 'm4v', 'mov'].includes(ext) ? unplayableAudioCodec(bytes) : undefined
  const detail = ext === 'avi' ? tSlides('mediaAviBody') : codec && tSlides('mediaNoAudioBody', { codec })
  if (detail) await shell.runtime.dialogs.message(page.window, { type: 'warning', message: tSlides('mediaUnsupportedTitle'), detail })
}

/**
 * Sizes follow the slide, and the box is put in its middle. On a slide of 1600 by 900 a video gets
 * 960 by 540 at 320, 180; a sound gets 384 by 81 at 608, 410; a model gets a square of 450 at 575,
 * 225.
 */
function centred({ cx: width, cy: height }: SlideSize, kind: MediaKind): { x: number; y: number; cx: number; cy: number } {
  const [cx, cy] = {
    video: [width * 0.6, (width * 0.6 * 9) / 16],
    audio: [width * 0.24, height * 0.09],
    model: [height * 0.5, height * 0.5],
  }[kind].map(Math.round) as [number, number]
  return { x: Math.round((width - cx) / 2), y: Math.round((height - cy) / 2), cx, cy }
}
