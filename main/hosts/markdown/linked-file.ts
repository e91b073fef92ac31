// A link of the text to another file, beside the document or anywhere on this computer.

import { dirname, resolve } from 'node:path'
import type { MarkdownContext, MarkdownView } from './context'

/** A folder of another computer, which would learn who asks it. */
const ELSEWHERE = /^\/\//

/**
 * A document without a file will get one in the default folder, so its links begin there. `place` is a heading's name; the page that
 * shows the file takes it.
 */
export async function openLinkedFile(
  { shell, linkedPlaces }: MarkdownContext,
  { page, path }: MarkdownView,
  name: string,
  place?: string,
): Promise<void> {
  const written = name.replaceAll('\\', '/')
  if (ELSEWHERE.test(written) || !(await page.takePress())) return
  const target = resolve(path === undefined ? await shell.defaultSaveDir() : dirname(path), written)
  if (place) linkedPlaces.set(target, place)
  if (!(await shell.documents.open(target))) linkedPlaces.delete(target)
}

export function takeLinkedPlace({ linkedPlaces }: MarkdownContext, { path = '' }: MarkdownView): string | null {
  const place = linkedPlaces.get(path) ?? null
  linkedPlaces.delete(path)
  return place
}
