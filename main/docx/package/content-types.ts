// Which part is of which type, and which picture type a part holds.

import type { ZipArchive } from '../../files/zip'
import { CONTENT_TYPES_PATH } from '../../office-graphics/package'
import { attrsOf, findChildren, xmlParser } from '../../office-graphics/xml'

interface ContentTypes {
  /** Lower-case extension to type. */
  defaults: Map<string, string>
  /** Part name with its leading "/" to type. */
  overrides: Map<string, string>
}

const IMAGE_MIME: Partial<Record<string, string>> = {
  png: 'image/png',
  jpg: 'image/jpeg',
  jpeg: 'image/jpeg',
  gif: 'image/gif',
  bmp: 'image/bmp',
  webp: 'image/webp',
  svg: 'image/svg+xml',
  emf: 'image/emf',
  wmf: 'image/wmf',
  emz: 'image/x-emz',
  wmz: 'image/x-wmz',
  tif: 'image/tiff',
  tiff: 'image/tiff',
}

/** The pending result is kept, so that pictures read side by side wait for one reading. */
const known = new WeakMap<ZipArchive, Promise<ContentTypes>>()

/** Nothing for a part that is no picture. */
export async function imagePartMime(zip: ZipArchive, path: string): Promise<string | undefined> {
  const extension = path.slice(path.lastIndexOf('.') + 1).toLowerCase()
  const byExtension = Object.hasOwn(IMAGE_MIME, extension) ? IMAGE_MIME[extension] : undefined
  if (byExtension) return byExtension
  const { defaults, overrides } = await contentTypesOf(zip)
  const type = overrides.get(`/${path}`) ?? defaults.get(extension)
  return type?.startsWith('image/') ? type : undefined
}

function contentTypesOf(zip: ZipArchive): Promise<ContentTypes> {
  const types = known.get(zip) ?? readContentTypes(zip)
  known.set(zip, types)
  return types
}

async function readContentTypes(zip: ZipArchive): Promise<ContentTypes> {
  const types: ContentTypes = { defaults: new Map(), overrides: new Map() }
  const xml = await zip.text(CONTENT_TYPES_PATH)
  const root = xml === undefined ? undefined : xmlParser.parse(xml).find(node => 'Types' in node)
  for (const node of findChildren(root ?? {}, 'Default')) {
    const { Extension, ContentType } = attrsOf(node)
    if (Extension && ContentType) types.defaults.set(Extension.toLowerCase(), ContentType)
  }
  for (const node of findChildren(root ?? {}, 'Override')) {
    const { PartName, ContentType } = attrsOf(node)
    if (PartName && ContentType) types.overrides.set(PartName, ContentType)
  }
  return types
}
