// A text that goes to others alone takes its pictures along inside: each stands behind the last words, under a name by which the text
// speaks of it. Where it arrives they are files beside it again, which nobody has to write around.

import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { CodedError, imageTypeOf, type ReadonlyBytes } from '../../../../common'
import { extensionOf, writeFileAtomic } from '../../../files'
import { fromBase64, toBase64 } from '../../../office-graphics/base64'
import { readText, writeText } from '../letters'
import { readFileStatus, sha256Hex } from '../../shared'
import { applyChanges, sourceChanges, type ShownImage } from '../sources'
import { resolveSafeRelativeImagePath } from './local-source'
import { ensureAssetsDir } from './manifest'
import { findShownImages } from './shown-images'

/** Others are not shown when they stand inside of a text. */
const TAKEN = ['png', 'jpg', 'jpeg', 'gif', 'webp']

/** No text that is larger goes anywhere, and nobody has memory for folders of photographs. */
const MOST_BYTES = 50 * 1024 * 1024
/** Each would be a file. */
const MOST_PUT_BESIDE = 1000

const NAME = 'picture-'
const DEFINITION = /^\[(picture-[\da-f]{8})\]: data:image\/(png|jpeg|gif|webp);base64,([\w+/=]+)[ \t]*(?:\r?\n|$)/gm

interface InnerPicture {
  label: string
  address: string
}

/** The same bytes where there is nothing to take along. */
export async function withPicturesInside(documentPath: string, bytes: ReadonlyBytes): Promise<ReadonlyBytes> {
  const { text, letters } = readText(bytes)
  const images = await findShownImages(text)
  const pictures = await readPictures(documentPath, new Set(images.map(({ source }) => source)))
  if (pictures.size === 0) return bytes
  const named = withNames(text, images, pictures)
  const shown = await findShownImages(named)
  // Behind code or HTML that nobody has closed, names mean nothing.
  const isWhole = Array.from(pictures.values()).every(({ address }) => shown.some(({ source }) => source === address))
  const addresses = new Map(Array.from(pictures, ([source, { address }]) => [source, address]))
  return writeText(isWhole ? named : applyChanges(text, sourceChanges(images, addresses)), letters)
}

/** By the sources that name them. */
async function readPictures(documentPath: string, sources: ReadonlySet<string>): Promise<Map<string, InnerPicture>> {
  const pictures = new Map<string, InnerPicture>()
  let size = 0
  for (const source of sources) {
    const file = await resolveSafeRelativeImagePath(documentPath, source)
    const type = file && imageTypeOf(extensionOf(file), TAKEN)
    if (!type) continue
    size += (await readFileStatus(file))?.size ?? 0
    if (size > MOST_BYTES) throw new CodedError('too-large', 'the pictures of a text are too large to be taken along')
    const bytes = await readFile(file).catch(() => undefined)
    if (!bytes) continue
    // The same picture has the same name in each version.
    pictures.set(source, { label: await nameOf(bytes), address: `data:${type};base64,${toBase64(bytes)}` })
  }
  return pictures
}

async function nameOf(bytes: ReadonlyBytes): Promise<string> {
  return NAME + (await sha256Hex(bytes)).slice(0, 8)
}

/** Only pictures that came inside in the same way; others stand where their writers want them. */
export async function putPicturesBeside(documentPath: string): Promise<void> {
  const { text, letters } = readText(await readFile(documentPath))
  const sources = new Map<string, string>()
  for (const [, label, type, data] of text.matchAll(DEFINITION)) {
    if (sources.size === MOST_PUT_BESIDE) break
    const bytes = fromBase64(data!)
    const name = `${label}.${type === 'jpeg' ? 'jpg' : type}`
    // Whoever gives a picture the name of another one would change that.
    if ((await nameOf(bytes)) !== label) continue
    await writeFileAtomic(join(await ensureAssetsDir(documentPath), name), bytes)
    sources.set(label!, `assets/${name}`)
  }
  if (sources.size === 0) return
  const words = text
    .replace(DEFINITION, (definition, label: string) => (sources.has(label) ? '' : definition))
    .replace(/\]\[(picture-[\da-f]{8})\]/g, (reference, label: string) => (sources.has(label) ? `](${sources.get(label)})` : reference))
  await writeFileAtomic(documentPath, writeText(`${words.trimEnd()}${lineEndOf(text)}`, letters))
}

function lineEndOf(text: string): string {
  return text.includes('\r\n') ? '\r\n' : '\n'
}

function withNames(text: string, images: readonly ShownImage[], pictures: ReadonlyMap<string, InnerPicture>): string {
  const definitions = new Map<string, string>()
  const changes = images.flatMap(image => {
    const picture = pictures.get(image.source)
    if (!picture) return []
    const around = image.isBracketed ? 2 : 1
    const [from, to] = [image.from - around, image.to + around]
    const isAlone = image.quote === undefined && /^\(<?$/.test(text.slice(from, image.from)) && /^>?\)$/.test(text.slice(image.to, to))
    // A title stands beside it, or it is a definition itself, or HTML.
    if (!isAlone) return sourceChanges([image], new Map([[image.source, picture.address]]))
    definitions.set(picture.label, picture.address)
    return [{ from, to, insert: `[${picture.label}]` }]
  })
  const lineEnd = lineEndOf(text)
  const last = Array.from(definitions, ([label, address]) => `[${label}]: ${address}${lineEnd}`)
  const changed = applyChanges(text, changes)
  return last.length === 0 ? changed : changed.trimEnd() + lineEnd.repeat(2) + last.join('')
}
