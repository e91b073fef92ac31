import { link, publish } from '../runtime/bridge'
import { docsOperations, openDroppedFiles } from './operations'

const operations = docsOperations(link)
publish('desktopApi', {
  ...operations,
  // For the page as it is until the editor stands: it shows the document's name.
  getDocument: async () => ({ name: (await operations.pendingOpen())?.name ?? '' }),
  onDocumentRenamed: (handler: (document: { name: string }) => void) =>
    operations.onRenamed(({ newPath }) => handler({ name: newPath.split(/[\\/]/).at(-1)! })),
})
openDroppedFiles(window, link)
