// A link of the text to another file, beside the document or anywhere on this computer.

import { dirname, resolve } from 'node:path'
import type { MarkdownContext, MarkdownView } from './context'

/** Of another computer, which would learn who asks it. */
const ELSEWHERE = /^\/\//

/** A document without a file will get one in the default folder, so its links begin there. */
export async function openLinkedFile({ shell }: MarkdownContext, { page, path }: MarkdownView, name: string): Promise<void> {
  const written = name.replaceAll('\\', '/')
  if (ELSEWHERE.test(written) || !(await page.takePress())) return
  await shell.openDocument(resolve(path === undefined ? await shell.defaultSaveDir() : dirname(path), written))
}
