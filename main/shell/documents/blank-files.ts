// New documents before the user has named them.

import type { EditorModule } from '../../../common'
import { withNewFile } from '../../files'
import type { EditorHost } from '../editor-host'
import { tm, type TextKey } from '../texts'

/** The name of a new document; editors that need a file from the start get one of this extension. */
export const UNTITLED: Record<EditorModule, { title: TextKey; extension: string }> = {
  docs: { title: 'untitledDoc', extension: 'docx' },
  sheets: { title: 'untitledSheet', extension: 'xlsx' },
  slides: { title: 'untitledDeck', extension: 'pptx' },
  markdown: { title: 'untitledMarkdown', extension: 'md' },
  pdf: { title: 'untitledPdf', extension: 'pdf' },
}

/** Nothing for an editor that begins without a file; a workbook does so too when none can be written. */
export async function createBlankFile(host: EditorHost, folder: () => Promise<string>): Promise<string | undefined> {
  if (!host.createBlankFile) return undefined
  const { title, extension } = UNTITLED[host.kind]
  try {
    return await withNewFile(await folder(), `${tm(title)}.${extension}`, async path => {
      await host.createBlankFile!(path)
      return path
    })
  } catch (error) {
    if (host.kind !== 'sheets') throw error
    console.warn('[shell] blank workbook create failed, opening in-memory blank tab:', error)
    return undefined
  }
}
