// Pictures of a document are shown under addresses of the program's own, whose path is that of the file.

import { IMAGE_SCHEME } from '../../../main/hosts/markdown/channels'
import { isNeverShown } from '../../editor'

/** Nothing for addresses of other schemes, and while the document has no file. */
export function imageAddress(documentPath: string | undefined, source: string): string | undefined {
  if (/^data:image\//i.test(source)) return isNeverShown(source) ? undefined : source
  if (documentPath === undefined || source === '' || /^[a-z][a-z\d+.-]*:/i.test(source) || source.startsWith('//')) return undefined
  const path = documentPath.replaceAll('\\', '/').replace(/^(?=[^/])/, '/')
  const folder = path.slice(0, path.lastIndexOf('/') + 1)
  const base = `${IMAGE_SCHEME}://file${folder.split('/').map(encodeURIComponent).join('/')}`
  // Both may stand in a file's name.
  const relative = source
    .replaceAll('\\', '/')
    .replace(/%(?![\da-f]{2})/gi, '%25')
    .replaceAll('#', '%23')
  return URL.canParse(relative, base) ? new URL(relative, base).href : undefined
}
