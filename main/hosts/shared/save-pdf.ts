import type { Page } from '../../../runtime/types'
import { writeFileAtomic } from '../../files'
import type { EditorShell } from '../../shell'
import { tFiles } from './file-texts'
import { openGeneratedFile } from './generated-file'

/**
 * Asks for a place, unless the user has chosen one before. `makePdf` is called when there is one. Answers the path; nothing when the user
 * cancelled.
 */
export async function writePdf(
  shell: EditorShell,
  page: Page,
  name: string,
  makePdf: () => Promise<Uint8Array>,
  chosenPath?: string,
): Promise<string | undefined> {
  const filters = [{ name: 'PDF', extensions: ['pdf'] }]
  const path = chosenPath || (await shell.saveDialog({ title: tFiles('dlgExportPdf'), startPath: `${name}.pdf`, filters }, page))
  if (path) await writeFileAtomic(path, await makePdf())
  return path || undefined
}

/** The same, and shows the PDF. */
export async function savePdf(...file: Parameters<typeof writePdf>): Promise<string | undefined> {
  const path = await writePdf(...file)
  if (path) await openGeneratedFile(file[0], path)
  return path
}
