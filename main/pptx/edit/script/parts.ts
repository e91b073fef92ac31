import { overwriteSlide, parseSlideFromArchive } from '../../reader'
import type { OpContext } from './edit-op'

/** Whoever shows a master holds on to its record, which is older than the package after ops that change masters there. */
export function rereadParts({ opened, parts }: OpContext): void {
  for (const [path, part] of parts) {
    const fresh = parseSlideFromArchive(opened.archive, path)
    if (fresh) overwriteSlide(part, fresh)
  }
}
