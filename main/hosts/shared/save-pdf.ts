import { writeFileAtomic } from '../../files'
import type { EditorShell } from '../../shell'
import { tFiles } from './file-texts'
import { openGeneratedFile } from './generated-file'

/**
 * Asks for a place, unless the user has chosen one before, and shows the PDF. `makePdf` is called when there is one. Answers the path;
 * nothing when the user cancelled.
 */
export async function savePdf(
  shell: EditorShell,
  name: string,
  makePdf: () => Promise<Uint8Array>,
  chosenPath?: string,
): Promise<string | undefined> {
  const path =
    chosenPath ||
    (await shell.saveDialog({ title: tFiles('dlgExportPdf'), startPath: `${name}.pdf`, filters: [{ name: 'PDF', extensions: ['pdf'] }] }))
  if (!path) return undefined
  await writeFileAtomic(path, await makePdf())
  await openGeneratedFile(shell, path)
  return path
}
