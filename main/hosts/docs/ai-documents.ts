// Documents that the assistant writes: a Word document opens in a new tab, unsaved; PDF and Markdown are files from the start.

import { errorText } from '../../../common'
import type { View } from '../../../runtime/types'
import { nameFromTitle } from '../../files'
import type { EditorShell, TabPlace } from '../../shell'
import { buildPrintableHtml, printHtmlToPdf } from '../../shell/printing'
import { writeGeneratedFile } from '../shared'
import type { AiDocumentRequest } from '../shared/assistant-files/channels'
import type { AiDocContent } from './channels'
import type { NewDocument } from './docs-view'

const PROJECT_NAME_MAX = 200
const UUID = /^[\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12}$/i

export interface AiDocumentTab {
  /** Asked when there is something to show. */
  place?: () => TabPlace
  /** Called with the tab of a Word document. */
  opened?: (page: View) => void
}

export async function createAiDocument(
  shell: EditorShell,
  { type, title, content, ...options }: AiDocumentRequest,
  { place, opened }: AiDocumentTab = {},
): Promise<{ ok: true; path?: string } | { ok: false; error: string }> {
  const name = nameFromTitle(title) || 'Untitled'
  if (content.trim() === '') return { ok: false, error: 'content must not be empty' }
  try {
    if (type === 'docx') {
      const document: NewDocument = { content: aiDocContent(name, content, options) }
      const page = await shell.documents.openTab('docs', { title: name, content: document }, place?.())
      if (page) opened?.(page)
      return { ok: true }
    }
    if (type === 'pdf') {
      const pdf = await printHtmlToPdf(shell.runtime.printing, buildPrintableHtml(name, content))
      return { ok: true, path: await writeGeneratedFile(shell, `${name}.pdf`, pdf, place?.()) }
    }
    return { ok: true, path: await writeGeneratedFile(shell, `${name}.md`, content, place?.()) }
  } catch (error) {
    console.error('[docs] a document of the assistant could not be made:', error)
    return { ok: false, error: errorText(error) }
  }
}

function aiDocContent(
  title: string,
  html: string,
  { project, revisions, layout }: Pick<AiDocumentRequest, 'project' | 'revisions' | 'layout'>,
): AiDocContent {
  return {
    title,
    html,
    ...(project &&
      UUID.test(project.uuid) && { project: { uuid: project.uuid.toLowerCase(), name: (project.name ?? '').slice(0, PROJECT_NAME_MAX) } }),
    ...(revisions && { revisions }),
    ...(layout && { layout }),
  }
}
