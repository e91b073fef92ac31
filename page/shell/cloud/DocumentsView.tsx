// The documents that the user keeps at the service: found, opened, copied to a place on this computer, deleted.

import { FileText, RefreshCw, Trash2 } from 'lucide-react'
import { useEffect, useState, type ReactNode } from 'react'
import { BUILD_BRAND, fileNameOf } from '../../../common'
import type { CloudDocumentEntry, CloudErrorCode } from '../../../main/service/records/cloud-documents'
import { useI18n, type ShellKey } from '../strings'
import { Button, ConfirmDialog, IconButton } from '../../ui'
import { useAccount } from '../account/account'
import {
  Badge,
  EmptyBlock,
  formatDate,
  formatSize,
  Notice,
  SearchField,
  SectionView,
  SignedOutView,
  showToast,
  useGrowingList,
} from '../patterns'
import { withItem } from '../sets'
import { DocumentRow } from './DocumentRow'
import { MAX_UPLOAD_MB, UPLOAD_ERROR_KEYS } from './upload-errors'
import { useVersionQuestion } from './version-question'
import { useCloudDocuments } from './use-cloud-documents'

/**
 * Lists the documents of a signed-in user and lets them be searched, opened, copied and deleted.
 * `useCloudDocuments` holds the list with its search and paging, while `useDocumentWork` holds
 * what is under way, by document id, and the last message. Opening, downloading and deleting all
 * pass through `run`, which marks the document busy, clears the old message and takes the mark
 * away at the end. A confirmed deletion reaches the list through `drop`, and a saved copy reaches
 * the user through `tellSaved`.
 */
const ERROR_KEYS: Record<CloudErrorCode, ShellKey> = { ...UPLOAD_ERROR_KEYS, failed: 'ktProjectOpenError' }

/**
 * A status that is not listed here gets no badge.
 */
const STATUS = new Map<string, { tone: 'muted' | 'busy' | 'bad'; text: ShellKey }>([
  ['PENDING', { tone: 'muted', text: 'ktDocsStatusPending' }],
  ['PROCESSING', { tone: 'busy', text: 'ktDocsStatusProcessing' }],
  ['FAILED', { tone: 'bad', text: 'ktDocsStatusFailed' }],
])

/**
 * The list is a component of its own so that its hooks run only while someone is signed in.
 * Signing out unmounts it, and its search and messages go with it.
 */
export function DocumentsView() {
  const { t } = useI18n()
  const { status } = useAccount()
  if (!status.loggedIn) return <SignedOutView title={t('ktDocsTitle')} icon={FileText} hint={t('ktDocsSignInHint')} />
  return <Documents />
}

function Documents() {
  const { t, dateLocale } = useI18n()
  const documents = useCloudDocuments()
  const { page, isLoading, isLoadingMore, isStale, query } = documents
  const tellSaved = (path: string): void => {
    const name = fileNameOf(path)
    // Cuts the file name and the separator before it off the path, then takes the last part of the
    // rest. For `/work/brief.docx` the name has 10 characters, so 11 are cut, `/work` is left and
    // the folder is told as `work`. Where no folder name is left, the whole path is told instead.
    const text = t('ktDocsCopySaved', { name, folder: fileNameOf(path.slice(0, -name.length - 1)) || path })
    showToast({ tone: 'success', text, action: { label: t('revealInFolder'), run: () => void ruVadaze.revealPath(path) } })
  }
  const work = useDocumentWork(documents.drop, tellSaved)
  const { question } = work
  const [deleting, setDeleting] = useState<CloudDocumentEntry>()
  // Zero also while no page has arrived, which is why the empty blocks below ask for `page` as
  // well.
  const count = page?.documents.length ?? 0
  const { list, showMore, removing } = useGrowingList(count, documents.loadMore)

  return (
    <SectionView
      title={t('ktDocsTitle')}
      subtitle={t('ktDocsSubtitle')}
      query={query}
      actions={
        <Button
          onClick={() => {
            // The message belongs to an earlier action and would otherwise stand above the fresh
            // list.
            work.forget()
            documents.refresh()
          }}
        >
          <RefreshCw className={isLoading ? 'section-turning' : undefined} aria-hidden /> {t('ktDocsRefresh')}
        </Button>
      }
      tools={
        <>
          <SearchField
            placeholder={t('ktDocsSearch')}
            aria-label={t('ktDocsSearch')}
            autoFocus
            value={query}
            onChange={event => documents.search(event.target.value)}
          />
          {isStale && <Notice tone={page ? 'info' : 'alert'}>{t(page ? 'ktDocsOffline' : 'ktDocsError')}</Notice>}
          {work.notice && <Notice tone="info">{t(work.notice)}</Notice>}
          {work.error && <Notice tone="alert">{t(work.error, { limit: MAX_UPLOAD_MB })}</Notice>}
        </>
      }
    >
      {isLoading && !page && <p className="section-wait">{t('ktDocsDownloading')}</p>}
      {count === 0 &&
        page &&
        (query === '' ? (
          <EmptyBlock icon={FileText} text={t('ktDocsEmpty')}>
            <Button size="small" onClick={() => void ruVadaze.openBrandSite()}>
              {BUILD_BRAND.webAppUrl.replace(/^\w+:\/\//, '')}
            </Button>
          </EmptyBlock>
        ) : (
          <EmptyBlock icon={FileText} text={t('ktDocsNoResults')} />
        ))}
      {page && count > 0 && (
        <ul className="section-rows" ref={list}>
          {page.documents.map(entry => {
            const status = STATUS.get(entry.status)
            // Looked up by id, not by entry, so the mark holds when the list is loaded again with
            // new objects.
            const isBusy = work.busyIds.has(entry.id)
            // A blocked document gets no `onOpen`, so an editable one shows a dim "Open" and its
            // badge tells why. `FAILED` does not block: such a document still opens if it is
            // editable.
            const isBlocked = entry.status === 'PENDING' || entry.status === 'PROCESSING'
            return (
              <DocumentRow
                key={entry.id}
                name={entry.name}
                ext={entry.ext}
                details={[formatDate(entry.updatedAt, dateLocale), entry.fileSize > 0 ? formatSize(entry.fileSize, dateLocale) : '']}
                isBusy={isBusy}
                onCancel={work.percents.has(entry.id) ? () => void kestroDocs.cancelDownload(entry.id) : undefined}
                percent={isBusy ? work.percents.get(entry.id) : undefined}
                onOpen={entry.editable && !isBlocked ? () => work.open(entry) : undefined}
                hasOpenButton={entry.editable}
                badge={status && <Badge tone={status.tone}>{t(status.text)}</Badge>}
                actions={
                  <>
                    {!entry.editable && (
                      <Button
                        look="quiet"
                        size="small"
                        disabled={isBusy}
                        data-tip={t('ktDocsNotEditable')}
                        onClick={() => work.download(entry)}
                      >
                        {t(isBusy ? 'ktDocsDownloading' : 'ktDocsDownload')}
                      </Button>
                    )}
                    <IconButton
                      className="section-row-quiet"
                      size="small"
                      icon={<Trash2 />}
                      label={`${t('ktDocsDelete')}: ${entry.name}`}
                      disabled={isBusy}
                      onClick={() => setDeleting(entry)}
                    />
                  </>
                }
              />
            )
          })}
        </ul>
      )}
      {page?.hasNextPage && (
        <Button className="section-more" disabled={isLoadingMore} onClick={showMore}>
          {t(isLoadingMore ? 'ktDocsDownloading' : 'ktDocsMore')}
        </Button>
      )}
      {question}
      {deleting && (
        <ConfirmDialog
          title={t('ktDocsDelete')}
          cancelLabel={t('cancel')}
          confirmLabel={t('delete')}
          isDangerous
          onCancel={() => setDeleting(undefined)}
          onConfirm={() => {
            // Closes the dialog first. `deleting` still holds the entry in the lines below,
            // because setting the state does not change the constant of this render.
            setDeleting(undefined)
            // The position has to be found while the entry is still in the list; `drop` comes only
            // after the service has answered.
            removing(page!.documents.indexOf(deleting))
            work.remove(deleting)
          }}
        >
          {t('ktDocsDeleteConfirm', { name: deleting.name })}
        </ConfirmDialog>
      )}
    </SectionView>
  )
}

/**
 * The actions return nothing to wait for: their outcome shows in the busy ids, the percents,
 * `error` and `notice`. Opening and downloading have a percent, deleting is only busy.
 */
interface DocumentWork {
  busyIds: ReadonlySet<string>
  /** How much is there of the downloads that are under way. */
  percents: ReadonlyMap<string, number>
  /**
   * Shown as an alert, whereas `notice` is shown as information. Both are cleared when the next
   * action starts.
   */
  error?: ShellKey
  notice?: ShellKey
  /** What was said of it. */
  forget: () => void
  open: (entry: CloudDocumentEntry) => void
  /** Which version of a document is to be opened. */
  question: ReactNode
  download: (entry: CloudDocumentEntry) => void
  remove: (entry: CloudDocumentEntry) => void
}

/** Several documents may be on their way at once; each is asked for only once. */
function useDocumentWork(drop: (docId: string) => void, onSaved: (path: string) => void): DocumentWork {
  // Sets and maps in the state are replaced, not changed in place, since React skips an update
  // that hands it the same object.
  const [busyIds, setBusyIds] = useState<ReadonlySet<string>>(new Set())
  const [percents, setPercents] = useState<ReadonlyMap<string, number>>(new Map())
  const [error, setError] = useState<ShellKey>()
  const [notice, setNotice] = useState<ShellKey>()
  const { openVersion, question } = useVersionQuestion()
  // Subscribes once for all documents, and the function returned by `onProgress` ends the
  // subscription on unmount. With 300 of 1200 received the percent is 25; a total of 0 gives 0, as
  // the division would give no number.
  useEffect(
    () =>
      kestroDocs.onProgress(({ docId, received, total }) =>
        setPercents(known => new Map(known).set(docId, total === 0 ? 0 : Math.round((received / total) * 100))),
      ),
    [],
  )

  const forget = (): void => {
    setError(undefined)
    setNotice(undefined)
  }
  // `failed` is the message for work that throws. Work that ends with an unwelcome answer sets its
  // own message and returns normally.
  const run = async ({ id }: CloudDocumentEntry, failed: ShellKey, work: () => Promise<void>, isDownload = false): Promise<void> => {
    if (busyIds.has(id)) return
    // The entry at 0 makes the bar and the cancel button appear at once, before the first progress
    // event, because the row offers cancelling only for ids in `percents`.
    if (isDownload) setPercents(known => new Map(known).set(id, 0))
    setBusyIds(known => withItem(known, id, true))
    // Must come before the work, which may set a message of its own that clearing afterwards would
    // wipe out.
    forget()
    try {
      await work()
    } catch (failure) {
      // The cause goes to the console only; the user reads the general text behind `failed`.
      console.error('A document of the service could not be reached.', failure)
      setError(failed)
    } finally {
      // Runs after success and failure alike, so the row becomes usable again. The update starts
      // from the latest set, since other documents may have begun or ended during the wait.
      setBusyIds(known => withItem(known, id, false))
      // Without its percent the row loses the bar and the cancel button. After a deletion there is
      // nothing to take out.
      setPercents(known => new Map([...known].filter(([other]) => other !== id)))
    }
  }

  return {
    busyIds,
    percents,
    error,
    notice,
    forget,
    open: entry =>
      void run(
        entry,
        ERROR_KEYS.failed,
        async () => {
          // `openVersion` gets a function instead of a promise, so that it can pass on the version
          // that is wanted.
          const answer = await openVersion(wanted => kestroDocs.open(entry.id, wanted))
          // An answer with neither of these two statuses leaves no message.
          if (answer.status === 'error') setError(ERROR_KEYS[answer.code])
          if (answer.status === 'not-editable') setNotice('ktDocsNotEditable')
        },
        true,
      ),
    question,
    download: entry =>
      void run(
        entry,
        'ktDocsDownloadFailed',
        async () => {
          const { saved, canceled, path } = await kestroDocs.downloadCopy(entry.id)
          // A copy that the user canceled is no failure, so nothing is said of it.
          if (!saved && !canceled) setNotice('ktDocsDownloadFailed')
          if (saved && path !== undefined) onSaved(path)
        },
        true,
      ),
    remove: entry =>
      void run(entry, 'ktDocsDeleteFailed', async () => {
        // The service can refuse without throwing. The row leaves the list only when `deleted` is
        // true; otherwise it stays and the error is shown.
        const { deleted } = await kestroDocs.delete(entry.id)
        if (deleted) drop(entry.id)
        else setError('ktDocsDeleteFailed')
      }),
  }
}
