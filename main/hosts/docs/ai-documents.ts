// Documents that the assistant writes: a Word document opens in a new tab, unsaved; PDF and Markdown are files from the start.

import { rm } from 'node:fs/promises'
import { errorText } from '../../../common'
import { uniquePathIn, writeFileAtomic } from '../../files'
import type { EditorShell } from '../../shell'
import { buildPrintableHtml, printHtmlToPdf } from '../../shell/printing'
import { openGeneratedFile } from '../shared'
import type { AiDocContent, AiDocumentRequest } from './channels'
import type { NewDocument } from './docs-view'

const UNSAFE_SIGNS = /[\\/:*?"<>|\u0000-\u001F]/g
const TITLE_MAX = 80
const PROJECT_NAME_MAX = 200
const UUID = /^[\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12}$/i

export async function createAiDocument(
  shell: EditorShell,
  request: unknown,
): Promise<{ ok: true; path?: string } | { ok: false; error: string }> {
  const { type, title, content, ...options } = (request ?? {}) as Partial<Record<keyof AiDocumentRequest, unknown>>
  const name = sanitizeAiDocFileBase(title)
  const text = typeof content === 'string' ? content : ''
  if (text.trim() === '') return { ok: false, error: 'content must not be empty' }
  try {
    if (type === 'docx') {
      const document: NewDocument = { content: aiDocContent(name, text, options) }
      await shell.openTab('docs', { content: document })
      return { ok: true }
    }
    if (type === 'pdf') {
      const pdf = await printHtmlToPdf(shell.runtime.printing, buildPrintableHtml(name, text))
      return { ok: true, path: await writeGeneratedFile(shell, `${name}.pdf`, pdf) }
    }
    if (type === 'md') return { ok: true, path: await writeGeneratedFile(shell, `${name}.md`, text) }
    return { ok: false, error: `unsupported document type: ${String(type)}` }
  } catch (error) {
    console.error('[docs] a document of the assistant could not be made:', error)
    return { ok: false, error: errorText(error) }
  }
}

function sanitizeAiDocFileBase(title: unknown): string {
  const text = typeof title === 'string' ? title : ''
  const base = text.replace(UNSAFE_SIGNS, '_').trim().slice(0, TITLE_MAX).trim()
  return base === '' || base === '.' || base === '..' ? 'Untitled' : base
}

function aiDocContent(
  title: string,
  html: string,
  { project, revisions, layout }: Partial<Record<keyof AiDocumentRequest, unknown>>,
): AiDocContent {
  const { uuid, name } = (project ?? {}) as { uuid?: unknown; name?: unknown }
  return {
    title,
    html,
    ...(typeof uuid === 'string' &&
      UUID.test(uuid) && { project: { uuid: uuid.toLowerCase(), name: typeof name === 'string' ? name.slice(0, PROJECT_NAME_MAX) : '' } }),
    ...(revisions === true && { revisions }),
    ...(layout === 'report' && { layout }),
  }
}

async function writeGeneratedFile(shell: EditorShell, name: string, content: Uint8Array | string): Promise<string> {
  const path = uniquePathIn(await shell.defaultSaveDir(), name)
  try {
    await writeFileAtomic(path, content)
  } catch (error) {
    // The name was taken for this file alone.
    await rm(path, { force: true })
    throw error
  }
  await openGeneratedFile(shell, path)
  return path
}
