// Text that came from another part of the document, such as a header, brings its pictures and addresses along: relationships count in
// their own part only.

import type { DocRun, RunImage, StoryKey } from '../../model'
import { withPictureFile } from '../drawing/picture'
import { isSavedType, type SaveMedia } from './media'
import type { PackageEdit } from './package-edit'

export interface RunOwner {
  edit: PackageEdit
  media: SaveMedia
  /** The part that the runs are written into, and its name as a story; nothing for the body. */
  owner: string
  story?: StoryKey
}

export async function settledRuns(runs: readonly DocRun[], owner: RunOwner): Promise<DocRun[]> {
  if (!runs.some(run => run.link?.rId || isForeign(run, owner))) return [...runs]
  const links = new Set((await owner.edit.relationshipsOf(owner.owner)).map(({ id, target }) => `${id} ${target}`))
  const settled: DocRun[] = []
  for (const run of runs) {
    const { link } = run
    const isOwnLink = !link?.rId || links.has(`${link.rId} ${link.href}`)
    const linked = isOwnLink ? run : { ...run, link: { ...link, rId: undefined } }
    settled.push(isForeign(run, owner) ? await withOwnFile(linked, owner) : linked)
  }
  return settled
}

/** The same for runs that were written already. */
export async function withOwnPictures(xml: string, pictures: readonly RunImage[], owner: RunOwner): Promise<string> {
  let settled = xml
  for (const image of pictures) {
    const run = { text: '', image }
    if (isForeign(run, owner)) settled = settled.split(image.xml).join((await withOwnFile(run, owner)).image!.xml)
  }
  return settled
}

function isForeign({ image }: DocRun, { story }: RunOwner): boolean {
  return image !== undefined && image.story !== story
}

/** One that lies outside the package has no file to bring. */
async function withOwnFile({ image, ...run }: DocRun, { media, owner }: RunOwner): Promise<DocRun> {
  const [, mime, base64] = /^data:([^;,]+);base64,(.*)$/s.exec(image!.dataUrl) ?? []
  if (!mime || !base64 || !isSavedType(mime)) return run
  return { ...run, image: { ...image!, xml: withPictureFile(image!.xml, await media.embedImageMedia({ mime, base64 }, owner)) } }
}
