// Sends every file of a local folder into a matter at the service, and tells what became of each.

import { useEffect, useState } from 'react'
import { searchedText } from '../../../common'
import type { UploadManyItem, UploadManyProgress } from '../../../main/service/records/cloud-documents'
import type { ServiceProjectEntry } from '../../../main/service/records/projects'
import type { Texts } from '../../strings'
import { useI18n, type ShellKey } from '../strings'
import { Button, Dialog, Progress, ServiceFileBadge, Spinner } from '../../ui'
import { useAccount } from '../account/account'
import { Notice, SearchField } from '../patterns'
import { answerOr } from '../requests'
import { ListUnreachable } from './ListUnreachable'
import { useProjectList } from './ProjectsView'
import { MAX_UPLOAD_MB, UPLOAD_ERROR_KEYS } from './upload-errors'
import './send-folder.css'

const NAMES_SHOWN = 3
const STATUS_KEYS = {
  uploaded: 'ktSendStatusUploaded',
  already: 'ktSendStatusAlready',
  failed: 'ktSendStatusFailed',
} as const satisfies Record<UploadManyItem['status'], ShellKey>
/**
 * The two entries after the spread win over general texts for the same codes. The Record type
 * makes a code without a text a type error.
 */
const FAIL_KEYS: Record<NonNullable<UploadManyItem['code']>, ShellKey> = {
  ...UPLOAD_ERROR_KEYS,
  'not-authorized': 'ktSendFolderNotAuthorized',
  'not-found': 'ktSendFolderMissing',
}

export interface SendFolderDialogProps {
  /** A local project. */
  folder: { id: string; name: string }
  onClose: () => void
  onOpenProject: (uuid: string) => void
}

/**
 * Goes through three phases that follow from two states: no `progress` is the choice, `progress`
 * without `items` the sending, `items` the result. Neither state is ever reset, so a second
 * sending needs a newly mounted dialog.
 */
export function SendFolderDialog({ folder, onClose, onOpenProject }: SendFolderDialogProps) {
  const { t } = useI18n()
  const { status, requestSignIn } = useAccount()
  // Undefined while the folder is being read, and also after that has failed. The Send button
  // stays disabled in both cases, as it does for an empty folder.
  const files = useFilesOf(folder.id)
  const [chosen, setChosen] = useState<string>()
  const [progress, setProgress] = useState<UploadManyProgress>()
  const [items, setItems] = useState<readonly UploadManyItem[]>()

  const send = async (): Promise<void> => {
    if (!chosen || !files?.length || progress) return
    // Set before the request, so that the picker gives way to "0 of total" at once and the guard
    // above holds from the next render on.
    setProgress({ projectUuid: chosen, done: 0, total: files.length, current: null })
    // Listening begins before the upload does, so that the first report is not missed. Reports
    // that name another project are ignored.
    const end = kestroProjects.onUploadProgress(told => told.projectUuid === chosen && setProgress(told))
    // With the empty list as the answer, `folderOutcomes` tells every file as failed, so the
    // dialog still reaches its last phase.
    const answered = await answerOr(kestroProjects.uploadFolder(chosen, files), [])
    end()
    setItems(folderOutcomes(files, answered))
  }

  // Ends when `uploadFolder` has answered, not when Cancel is pressed: `cancelUpload` is only a
  // request, and the outcomes that come back are shown even then.
  const isSending = progress !== undefined && !items
  const title = t('ktSendFolderTitle', { name: folder.name })
  // Stands below the hooks, since React needs them in the same order in each render. The state
  // belongs to this component, so a project chosen earlier is still chosen if the user signs in
  // again while the dialog is open.
  if (!status.loggedIn) {
    return (
      <Dialog
        title={title}
        onClose={onClose}
        actions={
          <>
            <Button onClick={onClose}>{t('ktSendFolderClose')}</Button>
            <Button look="primary" onClick={requestSignIn}>
              {t('ktSignIn')}
            </Button>
          </>
        }
      >
        {t('ktSendFolderSignIn')}
      </Dialog>
    )
  }
  return (
    <Dialog
      title={title}
      isBusy={isSending}
      onClose={onClose}
      actions={
        isSending ? (
          <Button onClick={() => void kestroProjects.cancelUpload()}>{t('cancel')}</Button>
        ) : (
          <>
            <Button onClick={onClose}>{t(items ? 'ktSendFolderClose' : 'cancel')}</Button>
            {items ? (
              <Button look="primary" onClick={() => onOpenProject(chosen!)}>
                {t('ktSendFolderOpen')}
              </Button>
            ) : (
              <Button look="primary" disabled={!chosen || !files?.length} onClick={() => void send()}>
                {t('ktSendFolderSend', { count: files?.length ?? 0 })}
              </Button>
            )}
          </>
        )
      }
    >
      <div className="send-folder">
        {!progress && <Picking files={files} chosen={chosen} onChoose={setChosen} />}
        {isSending && <Sending progress={progress} />}
        {items && <Outcomes items={items} />}
      </div>
    </Dialog>
  )
}

/**
 * Mounts only for a signed-in user who has not sent yet, and that is when the project list is
 * requested. The choice is held by the dialog, so a search that hides the chosen row does not undo
 * it.
 */
function Picking({ files, chosen, onChoose }: { files?: readonly string[]; chosen?: string; onChoose: (uuid: string) => void }) {
  const { t } = useI18n()
  const { page, isLoading, isUnreachable, load } = useProjectList()
  const [query, setQuery] = useState('')
  const projects = page?.projects
  // Five files give the first three names and an ellipsis, three files give all names without one.
  // While `files` is undefined there are no names, and the line shows just the count 0.
  const names = files?.slice(0, NAMES_SHOWN).map(nameOf).join(', ')
  return (
    <>
      <p className="send-note">{t('ktSendFolderNote')}</p>
      {files?.length === 0 ? (
        <Notice tone="info">{t('ktSendFolderEmpty')}</Notice>
      ) : (
        <p>
          {t('ktSendFolderFiles', { count: files?.length ?? 0 })}
          {names && ` · ${names}${files!.length > NAMES_SHOWN ? '…' : ''}`}
        </p>
      )}
      <p>{t('ktSendFolderPick')}</p>
      <SearchField
        placeholder={t('ktSendFolderSearch')}
        aria-label={t('ktSendFolderPick')}
        disabled={!projects?.length}
        value={query}
        onChange={event => setQuery(event.target.value)}
      />
      {isUnreachable && <ListUnreachable onRetry={load} />}
      <div className="send-projects" role="listbox" aria-label={t('ktSendFolderPick')} hidden={isUnreachable}>
        {!projects?.length && <p>{t(isLoading ? 'ktSendFolderLoading' : 'ktSendFolderNoProjects')}</p>}
        {visibleProjects(projects ?? [], query).map(project => (
          <button
            key={project.uuid}
            type="button"
            role="option"
            aria-selected={project.uuid === chosen}
            onClick={() => onChoose(project.uuid)}
          >
            <span dir="auto">{project.name}</span>
            <small>{detailsOf(project, t)}</small>
          </button>
        ))}
      </div>
    </>
  )
}

/**
 * `current` is null before the first report, and then no file name follows the counts.
 */
function Sending({ progress: { done, total, current } }: { progress: UploadManyProgress }) {
  const { t } = useI18n()
  return (
    <>
      <p role="status" className="send-status">
        <Spinner />
        {t('ktSendFolderSending', { done, total })}
        {current && ` · ${current}`}
      </p>
      <Progress done={done} total={total} />
    </>
  )
}

/**
 * A row with a code shows the reason in place of its status. As `folderOutcomes` has added the
 * files without an answer, the three counts together cover the whole folder.
 */
function Outcomes({ items }: { items: readonly UploadManyItem[] }) {
  const { t } = useI18n()
  const count = (status: UploadManyItem['status']): number => items.filter(item => item.status === status).length
  return (
    <>
      <p>
        <strong>{t('ktSendFolderDone')}</strong> ·{' '}
        {t('ktSendFolderSummary', { uploaded: count('uploaded'), already: count('already'), failed: count('failed') })}
      </p>
      <ul className="send-outcomes">
        {items.map(({ path, name, status, code }) => (
          <li key={path} data-status={status}>
            <ServiceFileBadge ext={extOf(path)} sizePx={18} />
            <span>
              <span dir="auto">{name}</span>
              {code && <small>{t(FAIL_KEYS[code], { limit: MAX_UPLOAD_MB })}</small>}
            </span>
            {!code && <small>{t(STATUS_KEYS[status])}</small>}
          </li>
        ))}
      </ul>
    </>
  )
}

/**
 * An empty array means a folder without files, undefined that nothing is known. The picker tells
 * the two apart: only the first brings the notice about an empty folder.
 */
function useFilesOf(projectId: string): string[] | undefined {
  const [files, setFiles] = useState<string[]>()
  useEffect(() => {
    // Belongs to one run of the effect. An answer that comes after the dialog has closed or
    // `projectId` has changed finds it false and is dropped.
    let isShown = true
    ruVadazeProject.listFiles(projectId).then(
      found => isShown && setFiles(found),
      (error: unknown) => console.error('The files of a folder cannot be listed.', error),
    )
    return () => {
      isShown = false
    }
  }, [projectId])
  return files
}

/** A path of which nothing was answered has failed. */
export function folderOutcomes(paths: readonly string[], answered: readonly UploadManyItem[]): UploadManyItem[] {
  // Paths are compared as they are, so an answer must repeat the path exactly as it was sent.
  // Otherwise the file is listed twice, once as answered and once as failed.
  const known = new Set(answered.map(({ path }) => path))
  const missing = paths.filter(path => !known.has(path))
  // Answered files keep their order and come first, the others follow in the order of `paths`. The
  // code 'failed' gives each of them a text from `FAIL_KEYS`.
  return [...answered, ...missing.map(path => ({ path, name: nameOf(path), status: 'failed', documentId: null, code: 'failed' }) as const)]
}

/** The user's own come first. */
export function visibleProjects(projects: readonly ServiceProjectEntry[], query: string): ServiceProjectEntry[] {
  // Query and searched text go through the same `searchedText`, so that both are compared in the
  // same form.
  const wanted = searchedText(query.trim())
  // The line break keeps a match from running from the name into the number: "Lease 1" with number
  // "23" is not found by "12". `toSorted` leaves the given list untouched and is stable, so within
  // the user's own and within the others the order stays.
  return projects
    .filter(({ name, cmNumber }) => searchedText(`${name}\n${cmNumber ?? ''}`).includes(wanted))
    .toSorted((a, b) => Number(b.isOwn) - Number(a.isOwn))
}

/**
 * The owner is named only for projects of others. For the user's own the part is `false` and is
 * filtered out, like a missing number.
 */
function detailsOf({ cmNumber, filesCount, isOwn, ownerName }: ServiceProjectEntry, t: Texts<ShellKey>): string {
  return [cmNumber, t('ktProjectFiles', { count: filesCount }), !isOwn && ownerName].filter(Boolean).join(' · ')
}

/**
 * Splits at both separators, whatever the platform: `C:\f\a.docx` and `/f/a.docx` both give
 * `a.docx`. `split` returns at least one part, so the last one exists.
 */
function nameOf(path: string): string {
  return path.split(/[/\\]/).at(-1)!
}

function extOf(path: string): string {
  // A dot counts only after a character that is not a dot: "Lease.DOCX" gives "docx", "a.tar.gz"
  // gives "gz", while ".profile" and "README" give an empty text. Taking the name first keeps dots
  // in folder names out of it.
  return /[^.]\.([^.]*)$/.exec(nameOf(path))?.[1]!.toLowerCase() ?? ''
}
