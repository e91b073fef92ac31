// The kinds of pictures that a Word document can hold, and so the ones that are inserted into documents.

import type { EditorShell } from '../../shell'
import { tFiles } from './file-texts'

export const WORD_PICTURE_EXTS: readonly string[] = ['png', 'jpg', 'jpeg', 'gif']

/** Nothing when the user cancelled. */
export async function pickWordPicture(shell: EditorShell, title: string): Promise<string | undefined> {
  const [path] = await shell.fileDialogs.open({ title, filters: [{ name: tFiles('filterImages'), extensions: WORD_PICTURE_EXTS }] })
  return path
}
