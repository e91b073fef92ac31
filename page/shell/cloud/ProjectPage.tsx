// One matter: its profile, by which the assistant goes, its documents, and the research that was saved in it.

import { Copy, CopyCheck, FileText } from 'lucide-react'
import { useEffect, useState, type ReactNode } from 'react'
import { textOf, textsOf } from '../../../common'
import type {
  ProjectFailureCode,
  ServiceProjectContext,
  ServiceProjectDocument,
  ServiceProjectEntry,
} from '../../../main/service/records/projects'
import { useI18n, type ShellKey } from '../strings'
import { Button, IconButton, useCopying } from '../../ui'
import { BackButton, EmptyBlock, formatDate, Notice, SectionView } from '../patterns'
import { outcomeOf } from '../requests'
import { withItem } from '../sets'
import { DocumentRow } from './DocumentRow'
import { whenDocumentsChange } from './use-cloud-documents'
import { useVersionQuestion } from './version-question'
import './projects.css'

/**
 * Shows one project of the service: its profile, its documents and, where there is any, its
 * research. `useContextOf` loads all of that and loads it again when documents change, while
 * `useOpening` opens single documents and remembers which are busy. A failure to load takes the
 * place of the parts; a failure to open is only a notice above them. Each has its own table of
 * messages for the same codes.
 */
const CONTEXT_ERROR_KEYS: Record<ProjectFailureCode, ShellKey> = {
  'signed-out': 'ktProjectsSignInHint',
  reauthorize: 'ktErrReauthorize',
  offline: 'ktErrNetwork',
  'not-found': 'ktProjectError',
  failed: 'ktProjectError',
  'not-ready': 'ktProjectError',
}

/**
 * The same code needs other words here: `not-found` while loading concerns the project, while here
 * it comes from opening one of its documents.
 */
const OPEN_ERROR_KEYS: Record<ProjectFailureCode, ShellKey> = {
  'signed-out': 'ktProjectOpenSignedOut',
  reauthorize: 'ktErrReauthorize',
  offline: 'ktProjectOpenOffline',
  'not-found': 'ktProjectOpenNotFound',
  failed: 'ktProjectOpenError',
  'not-ready': 'ktProjectOpenError',
}

/**
 * Name, number and owner come from `entry`, which the caller already has, so the heading stands
 * before the context has arrived.
 */
export function ProjectPage({ entry, onBack }: { entry: ServiceProjectEntry; onBack: () => void }) {
  const { t } = useI18n()
  const { context, error } = useContextOf(entry.uuid)
  const { busyIds, notice, open, question } = useOpening(entry.uuid)
  // Every source other than `research` counts as a document. Both lists are empty until the
  // context is there, but the parts are drawn only with it, so "no documents" is not shown too
  // early.
  const documents = context?.documents.filter(({ source }) => source !== 'research') ?? []
  const research = context?.documents.filter(({ source }) => source === 'research') ?? []
  // Both lists share the same busy ids and the same `open`.
  const rowsOf = (shown: readonly ServiceProjectDocument[]) => (
    <ul className="section-rows">
      {shown.map(document => (
        <ProjectDocumentRow key={document.id} document={document} isBusy={busyIds.has(document.id)} onOpen={() => open(document.id)} />
      ))}
    </ul>
  )
  // The check of `event.detail` on the new document button counts clicks in quick succession: a
  // double click sends 1 and then 2, and only the first creates a document. The keyboard sends 0
  // and passes too.
  return (
    <SectionView
      takesFocus
      title={entry.name}
      subtitle={[entry.cmNumber, entry.ownerName && t('ktProjectOwner', { name: entry.ownerName })].filter(Boolean).join(' · ')}
      back={<BackButton onBack={onBack}>{t('ktProjectsBack')}</BackButton>}
      actions={
        <Button
          look="primary"
          data-tip={t('ktProjectNewDocumentHint')}
          onClick={event => event.detail < 2 && void kestroProjects.newDocument(entry.uuid)}
        >
          {t('ktProjectNewDocument')}
        </Button>
      }
      tools={
        (context?.syncedAt === 0 || notice) && (
          <>
            {context?.syncedAt === 0 && <Notice tone="info">{t('ktProjectsOffline')}</Notice>}
            {notice && <Notice tone="alert">{t(notice)}</Notice>}
          </>
        )
      }
    >
      {!context && !error && <p className="section-wait">{t('ktDocsDownloading')}</p>}
      {error && <EmptyBlock icon={FileText} text={t(CONTEXT_ERROR_KEYS[error])} />}
      {question}
      {context && (
        <div className="project-parts">
          <Part title={t('ktProjectProfile')} weight="profile">
            <Profile profile={context.project} />
          </Part>
          <Part title={t('ktProjectDocuments')} weight="docs">
            {documents.length > 0 ? rowsOf(documents) : <p className="project-none">{t('ktProjectNoDocuments')}</p>}
          </Part>
          {research.length > 0 && (
            <Part title={t('ktProjectResearch')} weight="research">
              {rowsOf(research)}
            </Part>
          )}
          {context.truncated && <Notice tone="info">{t('ktProjectTruncated')}</Notice>}
        </div>
      )}
    </SectionView>
  )
}

/** Scrolls by itself; what is cut off fades. */
function Part({ title, weight, children }: { title: string; weight: 'profile' | 'docs' | 'research'; children: ReactNode }) {
  // The body takes the focus through `tabIndex`, so that the keyboard can scroll it even when
  // nothing inside can be focused; the role and label tell a screen reader what it has reached.
  return (
    <section className="project-part" data-weight={weight} aria-label={title}>
      <h2>{title}</h2>
      <div className="project-part-body" tabIndex={0} role="group" aria-label={title}>
        {children}
      </div>
    </section>
  )
}

/**
 * Goal, summary and entities decide whether there is a profile. A law branch or highlights alone
 * still give the text that there is none.
 */
function Profile({ profile }: { profile: ServiceProjectContext['project'] }) {
  const { t } = useI18n()
  const { goal, summary, lawBranch } = profile
  const entities = textsOf(profile.entities)
  const highlights = textsOf(profile.docHighlights)
  if (!textOf(goal) && !textOf(summary) && entities.length === 0) return <p className="project-none">{t('ktProjectNoProfile')}</p>
  return (
    <div className="project-profile">
      <ProfileField label={t('ktProjectGoal')} values={[textOf(goal)]} />
      <ProfileField label={t('ktProjectSummary')} values={[textOf(summary)]} />
      <ProfileField label={t('ktProjectLawBranch')} values={[textOf(lawBranch)]} />
      <ProfileField label={t('ktProjectEntities')} values={entities} isList />
      <ProfileField label={t('ktProjectHighlights')} values={highlights} isList />
    </div>
  )
}

/**
 * A single text comes as a list of one, so that both kinds share the copy button and the test for
 * emptiness.
 */
function ProfileField({ label, values, isList }: { label: string; values: readonly string[]; isList?: boolean }) {
  const { t } = useI18n()
  // Copies a list with one value on each line. The hook stands before the early return because
  // React needs the same hooks in the same order on every render.
  const [isCopied, copy] = useCopying(() => navigator.clipboard.writeText(values.join('\n')))
  // Joining catches an empty list as well as a list of one empty text, so a field without content
  // shows no heading.
  if (values.join('') === '') return null
  return (
    <section className="project-field">
      <h3>
        {label}
        <IconButton size="small" icon={isCopied ? <CopyCheck /> : <Copy />} label={`${t('ktCpCopy')}: ${label}`} onClick={copy} />
        <span role="status">{isCopied && t('ktAboutCopied')}</span>
      </h3>
      {isList ? (
        <ul>
          {values.map((value, index) => (
            <li key={index}>{value}</li>
          ))}
        </ul>
      ) : (
        <p>{values[0]}</p>
      )}
    </section>
  )
}

function ProjectDocumentRow({ document, isBusy, onOpen }: { document: ServiceProjectDocument; isBusy: boolean; onOpen: () => void }) {
  const { t, dateLocale } = useI18n()
  // `name` may be missing; the row then gets an empty text instead of undefined.
  const { name = '', ext, editable, updatedAt, pageCount, hasText, summary } = document
  // Conditions that do not hold leave `false` among the details, and `DocumentRow` filters it out.
  // A page count of 12 is told, while 0 or a missing one is not. A missing `hasText` counts as
  // having no text.
  return (
    <DocumentRow
      name={name}
      ext={ext}
      details={[
        t(roleKey(document)),
        formatDate(textOf(updatedAt), dateLocale),
        typeof pageCount === 'number' && pageCount > 0 && t('ktProjectPages', { count: pageCount }),
        hasText !== true && t('ktProjectNoText'),
      ]}
      summary={textOf(summary)}
      isBusy={isBusy}
      onCancel={() => void kestroDocs.cancelDownload(document.id)}
      onOpen={editable ? onOpen : undefined}
      hasOpenButton={editable}
    />
  )
}

/**
 * The source goes before the role, so a research document is called research even if its role is
 * `template`. Any other role counts as subject.
 */
function roleKey({ source, role }: ServiceProjectDocument): ShellKey {
  if (source === 'research') return 'ktProjectRoleResearch'
  return role === 'template' ? 'ktProjectRoleTemplate' : 'ktProjectRoleSubject'
}

/**
 * Each answer replaces the former one whole, so `context` and `error` are never set together.
 * While both are missing, the page shows that it is loading.
 */
function useContextOf(uuid: string): { context?: ServiceProjectContext; error?: ProjectFailureCode } {
  const [answer, setAnswer] = useState<{ context?: ServiceProjectContext; error?: ProjectFailureCode }>({})
  useEffect(() => {
    // Belongs to this run of the effect. An answer that comes after the page has closed or moved
    // to another `uuid` finds it false and is dropped.
    let isShown = true
    const load = (): void => {
      kestroProjects.context(uuid).then(
        result => isShown && setAnswer(result.ok ? { context: result.value } : { error: result.code }),
        (failure: unknown) => {
          // Only a call that rejects ends here and counts as `failed`; a refusal that the service
          // answers has its own code in `result`.
          console.error('A project of the service cannot be read.', failure)
          if (isShown) setAnswer({ error: 'failed' })
        },
      )
    }
    load()
    // The same `load` runs again on each change of the documents, until the cleanup ends the
    // listening.
    const endListening = whenDocumentsChange(load)
    return () => {
      isShown = false
      endListening()
    }
  }, [uuid])
  return answer
}

/**
 * Keeps one notice for the whole page but a busy mark for each document, so several can be opened
 * side by side.
 */
function useOpening(uuid: string): {
  busyIds: ReadonlySet<string>
  notice?: ShellKey
  open: (docId: string) => void
  question: ReactNode
} {
  const [busyIds, setBusyIds] = useState<ReadonlySet<string>>(new Set())
  const [notice, setNotice] = useState<ShellKey>()
  const { openVersion, question } = useVersionQuestion()
  const open = async (docId: string): Promise<void> => {
    // A document that is already being opened is not asked for again.
    if (busyIds.has(docId)) return
    setBusyIds(known => withItem(known, docId, true))
    // Clears what was said of the previous attempt before the new one can say something.
    setNotice(undefined)
    // The mark is taken away further down without a `finally`, so this relies on `outcomeOf`
    // giving an answer for failures too; a rejection here would leave the document busy.
    const answer = await outcomeOf(openVersion(wanted => kestroProjects.openDocument(uuid, docId, wanted)))
    // Only these two statuses are told; after any other the notice stays empty.
    if (answer.status === 'error') setNotice(OPEN_ERROR_KEYS[answer.code])
    if (answer.status === 'not-editable') setNotice('ktDocsNotEditable')
    setBusyIds(known => withItem(known, docId, false))
  }
  // Hides the promise from the callers, which use `open` as a plain click handler and learn the
  // outcome from `notice` and `busyIds`.
  return { busyIds, notice, open: docId => void open(docId), question }
}
