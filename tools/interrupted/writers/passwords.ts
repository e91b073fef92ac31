import { readdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { docxToText } from '../../../main/docx'
import { DOCS, type OpenReply, type PasswordOpenReply } from '../../../main/hosts/docs/channels'
import { documentWith } from '../../../test/fakes/docs-desk'
import { type Desk } from '../desk'
import { NEW, OLD, succeeds, type Writer } from './writer'

type Password = string | null
type OpenedFile = Extract<OpenReply, { data: Uint8Array }>

const CHANGES: readonly (readonly [name: string, from: Password, to: Password])[] = [
  ['a first password', null, 'a'],
  ['another password', 'a', 'b'],
  ['a password that is taken away', 'a', null],
]

/** What was said about the document, and what is typed meanwhile, is opened by the password that the file has, whichever that is. */
export const PASSWORD_WRITERS: readonly Writer[] = [
  ...CHANGES.map(([name, from, to]): Writer => ({
    name,
    async begin(desk) {
      const { save } = await openSecret(desk, from, to)
      return () => save(NEW)
    },
    find: findSecret,
  })),
  ...CHANGES.slice(1).map(([name, from, to]): Writer => ({
    name: `${name}, while the work goes on`,
    async begin(desk) {
      const { save, keep } = await openSecret(desk, from, to)
      return async () => {
        const saving = save(NEW)
        await keep(`${NEW} and goes on`)
        return saving
      }
    },
    find: findSecret,
  })),
]

async function openSecret(desk: Desk, from: Password, to: Password) {
  const { projects, runtime } = desk
  const path = desk.path('lease.docx')
  writeFileSync(path, await documentWith(OLD))
  const page = await desk.open('docs', path)
  const ask = (name: keyof typeof DOCS.requests, ...args: unknown[]): Promise<unknown> => runtime.ask(page, DOCS.requests[name], ...args)
  const save = async (text: string): Promise<boolean> => succeeds(ask('save', path, await documentWith(text)))
  await ask('pendingOpen')
  projects.appendChatMessage(projects.resolveChatForFile(path), { role: 'assistant', text: 'an answer' })
  for (const password of new Set([from, to])) {
    await ask('setPassword', path, password)
    if (password === from) await save(OLD)
  }
  return { save, keep: async (text: string) => ask('writeRecovery', path, await documentWith(text)) }
}

async function findSecret(desk: Desk): Promise<unknown> {
  const { projects, runtime } = desk
  const path = desk.path('lease.docx')
  const page = await desk.open('docs', path)
  let opened = (await runtime.ask(page, DOCS.requests.pendingOpen)) as OpenReply
  for (const password of ['a', 'b']) {
    if (opened && 'data' in opened) break
    const reply = (await runtime.ask(page, DOCS.requests.openWithPassword, path, password)) as PasswordOpenReply
    if (reply.ok) opened = reply.result
  }
  const { data, recovered = false } = opened as OpenedFile
  const copies = join(runtime.program.folders.userData, 'docs-autosave')
  const { records } = projects.loadChat(projects.resolveChatForFile(path))
  return {
    // What came after the save may be on disk already, or not yet.
    text: (await docxToText(data)).trim().slice(0, NEW.length),
    isWorkLost: !recovered && (await readNames(copies)).length > 0,
    chat: records.map(({ text }) => text),
  }
}

async function readNames(folder: string): Promise<string[]> {
  try {
    return readdirSync(folder).filter(name => !name.startsWith('.'))
  } catch {
    return []
  }
}
