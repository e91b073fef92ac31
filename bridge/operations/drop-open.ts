// Documents that the user drops on a page: their paths go to the main process, which opens them.

import type { PageLink } from '../../runtime/bridge'
import { KNOWN_UNSUPPORTED_DOC_RE, OPENABLE_DOC_RE, PAGE } from '../../main/shell/channels'

/** Leaves alone what the page has handled itself, and what is not a file. */
export function openDroppedFiles(page: Window, link: PageLink): void {
  const accept = (event: DragEvent): void => {
    if (!event.defaultPrevented && carriesFiles(event)) event.preventDefault()
  }
  // A file that is let go just when it reaches another element has not been over it yet.
  page.addEventListener('dragenter', accept)
  page.addEventListener('dragover', accept)
  page.addEventListener('drop', event => {
    if (event.defaultPrevented || !carriesFiles(event)) return
    // In every case, or the page would give way to the dropped file.
    event.preventDefault()
    void sendPaths([...event.dataTransfer!.files], link)
  })
}

async function sendPaths(files: readonly File[], link: PageLink): Promise<void> {
  const paths = await Promise.all(files.map(file => link.pathOf(file)))
  const documents = paths.filter(path => OPENABLE_DOC_RE.test(path) || KNOWN_UNSUPPORTED_DOC_RE.test(path))
  if (documents.length > 0) void link.ask(PAGE.leading.openDropped, documents)
}

function carriesFiles(event: DragEvent): boolean {
  return event.dataTransfer?.types.includes('Files') ?? false
}
