// After the user has saved the local copy of a document of the service: whether to send it there as a new version. After he has saved a
// new document of a project: whether to send it there at all. One question after the other.

import { useEffect, useRef, useState, type MouseEvent, type ReactNode, type RefObject } from 'react'
import type { CloudErrorCode, CloudSaveEvent, CloudUploadResult } from '../../../main/service/records/cloud-documents'
import { useI18n } from '../strings'
import { Button, Dialog, Spinner } from '../../ui'
import { useAccount } from '../account/account'
import { Notice, showToast } from '../patterns'
import { isWordDocument } from '../home/file-texts'
import { outcomeOf } from '../requests'
import { MAX_UPLOAD_MB, UPLOAD_ERROR_KEYS } from './upload-errors'
import { documentsChanged } from './use-cloud-documents'

/** Whoever has not paused for so long is about to press something else. */
const REST_MS = 1_000

/** The page darkens so long before the question is there: a press that is on its way still reaches what it was meant for. */
const SIGN_MS = 300

/** The questions wait while something else is in front, and for the first rest of whoever does something there. */
export function SavePrompts({ isVisible }: { isVisible: boolean }) {
  const [queue, setQueue] = useState<readonly CloudSaveEvent[]>([])
  const [isBusy, setBusy] = useState(false)
  const actedAt = useRef(-Infinity)
  useEffect(() => listenTo(['keydown', 'pointerdown', 'pointermove'], () => (actedAt.current = performance.now())), [])
  useEffect(() => {
    const ends = [
      kestroDocs.onSaveDetected(save => setQueue(known => enqueueSave(known, save))),
      kestroDocs.onSent(({ localPath }) => {
        setQueue(known => known.filter(save => save.localPath !== localPath))
        documentsChanged()
      }),
      kestroAccount.onSignedOut(() => setQueue([])),
    ]
    return () => {
      for (const end of ends) end()
    }
  }, [])
  const [save] = queue
  // What is on its way is not asked about again by the time the user is back.
  if (!save || (!isVisible && !isBusy)) return null
  const settle = (): void => setQueue(known => known.filter(({ localPath }) => localPath !== save.localPath))
  return (
    <AfterRest key={save.localPath} actedAt={actedAt}>
      <UploadPrompt save={save} isBusy={isBusy} setBusy={setBusy} onDone={settle} />
    </AfterRest>
  )
}

function AfterRest({ actedAt, children }: { actedAt: RefObject<number>; children: ReactNode }) {
  const [stage, setStage] = useState<'waits' | 'comes' | 'there'>('waits')
  useEffect(() => {
    if (stage !== 'waits') return undefined
    let timer: ReturnType<typeof setTimeout>
    const look = (): void => {
      const left = actedAt.current + REST_MS - performance.now()
      if (left > 0) timer = setTimeout(look, left)
      else setStage('comes')
    }
    look()
    return () => clearTimeout(timer)
  }, [stage, actedAt])
  useEffect(() => {
    if (stage !== 'comes') return undefined
    const timer = setTimeout(() => setStage('there'), SIGN_MS)
    const stopListening = listenTo(['keydown', 'pointerdown'], () => setStage('waits'))
    return () => {
      clearTimeout(timer)
      stopListening()
    }
  }, [stage])
  if (stage === 'comes') return <div className="ui-backdrop" style={{ pointerEvents: 'none' }} />
  return stage === 'there' && children
}

function listenTo(events: readonly string[], hear: () => void): () => void {
  for (const name of events) window.addEventListener(name, hear, true)
  return () => {
    for (const name of events) window.removeEventListener(name, hear, true)
  }
}

/** A file is asked about once, however often it was saved meanwhile. */
export function enqueueSave(queue: readonly CloudSaveEvent[], save: CloudSaveEvent): CloudSaveEvent[] {
  const at = queue.findIndex(({ localPath }) => localPath === (save.formerPath ?? save.localPath))
  // The question was answered under the file's former name.
  if (at < 0 && save.formerPath !== undefined) return [...queue]
  return at < 0 ? [...queue, save] : queue.with(at, save)
}

interface UploadPromptProps {
  save: CloudSaveEvent
  isBusy: boolean
  setBusy: (isBusy: boolean) => void
  onDone: () => void
}

function UploadPrompt({ save, isBusy, setBusy, onDone }: UploadPromptProps) {
  const { t } = useI18n()
  const { requestSignIn } = useAccount()
  const [isSending, setSending] = useState(false)
  const [conflict, setConflict] = useState<{ serverVersion: number | null; localVersion: number | null }>()
  const [error, setError] = useState<CloudErrorCode>()
  const isNew = save.docId === ''
  // Nobody has asked for the question, so a key pressed too early must do nothing.
  const no = useRef<HTMLButtonElement>(null)

  const send = async (upload: () => Promise<CloudUploadResult>): Promise<void> => {
    if (isBusy) return
    setBusy(true)
    setSending(true)
    setError(undefined)
    const answer = await outcomeOf(upload())
    setSending(false)
    setBusy(false)
    if (answer.status === 'uploaded') {
      if (answer.name !== undefined) showToast({ tone: 'success', text: t('ktDocsSavedToCloud', { name: answer.name }) })
      else if (answer.versionNumber !== null) showToast({ tone: 'success', text: t('ktUploaded', { n: answer.versionNumber }) })
      documentsChanged()
      onDone()
    } else if (answer.status === 'conflict') setConflict(answer)
    else if (answer.status === 'canceled') onDone()
    else setError(answer.code)
    // The question has gone with the sign-in. It comes again with the next one.
    if (answer.status === 'error' && answer.code === 'signed-out')
      showToast({ tone: 'error', text: t('ktErrUploadFailed'), action: { label: t('ktSignIn'), run: requestSignIn } })
  }
  const upload = (force: boolean): void => void send(() => kestroDocs.uploadVersion(save.localPath, { force }))
  const overwrite = (event: MouseEvent): void => {
    // "Upload" stood in the same place, and may have been pressed twice.
    if (event.detail < 2) upload(true)
  }
  const keepHere = (): void => {
    void kestroDocs.keepHere(save.localPath).catch((failure: unknown) => console.warn('The user will be asked again.', failure))
    onDone()
  }
  const compare = async (): Promise<void> => {
    setBusy(true)
    const { opened } = await kestroDocs.compareWithCurrent(save.localPath).catch(() => ({ opened: false }))
    setBusy(false)
    if (!opened) showToast({ tone: 'error', text: t('ktProjectOpenError') })
  }
  const cancel = (): void => void kestroDocs.cancelUpload(save.localPath)
  const uploadCopy = (): void => void send(() => kestroDocs.uploadNew(save.localPath))

  return (
    // The conflict is a question of its own, so that its first button has the focus again.
    <Dialog
      key={conflict ? 'conflict' : 'upload'}
      title={t(conflict ? 'ktConflictTitle' : isNew ? 'ktDocsSaveToCloud' : 'ktUploadTitle')}
      initialFocus={no}
      isMessage
      onClose={isBusy ? () => undefined : onDone}
      actions={
        <>
          <Button
            ref={no}
            aria-disabled={isBusy && !isSending}
            onClick={isSending ? cancel : isBusy ? undefined : conflict ? onDone : keepHere}
          >
            {t(isSending ? 'cancel' : conflict ? 'ktDeviceCancel' : 'ktUploadNo')}
          </Button>
          {/* The document may be gone from the service. */}
          {(conflict || (error === 'failed' && !isNew)) && (
            <Button aria-disabled={isBusy} onClick={uploadCopy}>
              {t('ktConflictCopy')}
            </Button>
          )}
          {conflict && isWordDocument(save.localPath) && (
            <Button aria-disabled={isBusy} onClick={isBusy ? undefined : () => void compare()}>
              {t('compareRevisions')}
            </Button>
          )}
          <Button
            look={conflict ? 'danger' : 'primary'}
            aria-disabled={isBusy}
            onClick={conflict ? overwrite : isNew ? uploadCopy : () => upload(false)}
          >
            {isBusy && <Spinner />}
            {t(isBusy ? 'ktUploading' : conflict ? 'ktConflictOverwrite' : 'ktUploadYes')}
          </Button>
        </>
      }
    >
      <p>
        {conflict
          ? t('ktConflictBody', { server: conflict.serverVersion ?? '—', local: conflict.localVersion ?? '—' })
          : t(isNew ? 'ktUploadNewBody' : 'ktUploadBody', { name: save.name })}
      </p>
      {error && <Notice tone="alert">{t(UPLOAD_ERROR_KEYS[error], { limit: MAX_UPLOAD_MB })}</Notice>}
    </Dialog>
  )
}
