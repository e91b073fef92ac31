// Files on their way to the next question. Each is read at once, so that the user hears of a damaged one before he asks.

import { useState } from 'react'
import type { AssistantApi } from '../../bridge'
import { TEXT_SLICE_CHARS } from '../../main/hosts/shared/assistant-files/channels'
import { failureText, useStrings, type Texts } from '../../page/strings'
import { isPicture, type Attachment } from './history'
import { takeScreenPicture } from './screen-picture'
import { ASSISTANT_STRINGS, type AssistantKey } from './strings'

export interface AttachedFile extends Attachment {
  isReading: boolean
}

export interface AttachedFiles {
  files: readonly AttachedFile[]
  /** Why the model would get nothing of some files, in the user's words. He may be writing already, so no dialog takes his keys. */
  problems: readonly string[]
  forgetProblems(): void
  /** Asks the user. */
  pick(): Promise<void>
  /** Those that he has dropped or pasted. */
  take(given: readonly File[]): Promise<void>
  /** A picture of a screen or window that he chooses. */
  takeScreen(): Promise<void>
  remove(path: string): void
  clear(): void
}

type T = Texts<AssistantKey>
type Batch = Awaited<ReturnType<AssistantApi['addAttachments']>>

/** `begun`: those that were attached before the panel was closed. */
export function useAttachedFiles(api: AssistantApi, begun: readonly Attachment[]): AttachedFiles {
  const t = useStrings(ASSISTANT_STRINGS)
  const [files, setFiles] = useState<readonly AttachedFile[]>(() => begun.map(file => ({ ...file, isReading: false })))
  const [problems, setProblems] = useState<readonly string[]>([])
  const remove = (path: string): void => setFiles(known => known.filter(file => file.path !== path))

  const take = async (given: readonly File[]): Promise<void> => {
    const batches = await Promise.all(given.map(file => batchOf(file, api)))
    add({ accepted: batches.flatMap(({ accepted }) => accepted), rejected: batches.flatMap(({ rejected }) => rejected) })
  }
  const add = ({ accepted, rejected }: Batch): void => {
    const added = accepted.filter(({ path }) => !files.some(file => file.path === path))
    setProblems(rejected)
    setFiles(known => [...known, ...added.map(({ path, name, ext }) => ({ path, name, ext, isReading: true }))])
    for (const file of added) void read(file)
  }
  const read = async (file: Attachment): Promise<void> => {
    const problem = await problemOf(file, api, t).catch(failureText)
    if (problem) {
      remove(file.path)
      setProblems(known => [...known, problem])
    } else setFiles(known => known.map(other => (other.path === file.path ? { ...other, isReading: false } : other)))
  }

  return {
    files,
    problems,
    remove,
    forgetProblems: () => setProblems([]),
    clear() {
      setFiles([])
      setProblems([])
    },
    async pick() {
      const picked = await api.pickAttachments()
      if (picked) add(picked)
    },
    take,
    async takeScreen() {
      const picture = await takeScreenPicture()
      if (picture) await take([picture])
    },
  }
}

/** A picture that was copied in another program has no place on the disk yet. */
async function batchOf(file: File, api: AssistantApi): Promise<Batch> {
  const path = await api.pathOf(file)
  if (path) return api.addAttachments([path])
  return api.addPastedImage(new Uint8Array(await file.arrayBuffer()), file.type.replace('image/', ''))
}

/** Why the model would get nothing of it, in the user's words. */
async function problemOf({ path, name, ext }: Attachment, api: AssistantApi, t: T): Promise<string | undefined> {
  if (isPicture(ext)) {
    const picture = await api.readImage(path)
    if (!picture.ok) return picture.error
    const shown = new Image()
    shown.src = `data:${picture.mime};base64,${picture.base64}`
    return shown.decode().then(
      () => undefined,
      () => t('damagedPicture', { name }),
    )
  }
  const reply = await api.readAttachment(path, 0, TEXT_SLICE_CHARS)
  if (!reply.ok) return `${name}: ${reply.error}`
  // Such as a scanned letter.
  return reply.text.length === reply.totalChars && reply.text.trim() === '' ? t('noText', { name }) : undefined
}
