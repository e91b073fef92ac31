// All that is known of one subject, and what the user can do about it: check again, read the report, save it into a project, decide
// about flags.

import { useCallback, useState } from 'react'
import type { RegistryLimits } from '../../../../main/service/records/limits'
import type { RegistryFlag, RegistrySubject } from '../../../../main/service/records/registry'
import { useI18n } from '../../strings'
import { Button } from '../../../ui'
import { BackButton, Bars, Card, PageView, showToast } from '../../patterns'
import { dayInSentence } from '../formats'
import { DeleteSubjectDialog } from '../DeleteSubjectDialog'
import { REGISTRY_LANG as lang } from '../language'
import { answerOf } from '../../requests'
import { ProblemNotice } from '../problems'
import { subjectIds } from '../subjects'
import { SUBJECT_KIND_WORDS, registryWord } from '../words'
import { AttachDialog, type AttachOutcome, type SavedReport } from './AttachDialog'
import { ChecksCard } from './ChecksCard'
import { CompleteDialog } from './CompleteDialog'
import { DossierActions } from './DossierActions'
import { FalsePositiveDialog } from './FalsePositiveDialog'
import { FlagsCard } from './FlagsCard'
import { ProfileCard } from './ProfileCard'
import { ReportCard } from './ReportCard'
import { SectionsCard } from './SectionsCard'
import { SubjectRequisites } from './SubjectRequisites'
import { useDossier } from './use-dossier'
import { useDossierRequests } from './use-dossier-requests'
import { VerdictStrip } from './VerdictStrip'
import './dossier.css'

/**
 * Puts the dossier together from its cards and decides which dialog is open over them. The
 * subject, its problem and the running requests live in useDossier, and useDossierRequests works
 * on that same object, so every card sees one state. Dialogs that change the subject hand the new
 * one to take, and refused answers go to refuse. Until a subject is there, only a page with the
 * name and placeholder bars or a problem is drawn.
 */
export interface DossierProps {
  id: string
  /** Known from the list, before the subject is read. */
  name: string
  initial?: RegistrySubject
  isCheckLeft: boolean
  /**
   * Called with the limits that come with a run started from the details dialog. Both hooks get it
   * as well.
   */
  onLimits: (limits: RegistryLimits) => void
  onBack: () => void
  /** May come when another dossier is open already. */
  onDeleted: () => void
}

/**
 * One value for all dialogs, so two can never be open together. The flag and the report travel
 * with their kind, so those dialogs cannot open without them.
 */
type OpenDialog = { kind: 'delete' | 'complete' } | { kind: 'false-positive'; flag: RegistryFlag } | { kind: 'attach'; report: SavedReport }

/**
 * Putting it off counts as a success, because the file itself is saved already.
 */
const AFTER_ATTACHING = {
  attached: { tone: 'success', key: 'ktRgAttached' },
  failed: { tone: 'error', key: 'ktRgErrAttach' },
  later: { tone: 'success', key: 'ktRgPdfSaved' },
} as const

export function Dossier({ id, name, initial, isCheckLeft, onLimits, onBack, onDeleted }: DossierProps) {
  const i18n = useI18n()
  const { t } = i18n
  const dossier = useDossier(id, initial, onLimits)
  // A lost follow-up matters twice: it brings the retry button, and it lets a new run begin
  // although the subject still says that it is being checked.
  const { subject, problem, busy, take, refuse, isFollowLost, retry } = dossier
  const [dialog, setDialog] = useState<OpenDialog>()
  const closeDialog = (): void => setDialog(undefined)
  // Serves the request hook and the retry in the toast alike, so both open the same dialog.
  const attach = (report: SavedReport): void => setDialog({ kind: 'attach', report })
  const { run, decide, savePdf, viewPdf, uploadCertidao } = useDossierRequests(id, dossier, onLimits, attach)
  // Kept the same between renders. The flag rows are memoized, and a new function each time would
  // draw all of them again.
  const askWhyFalse = useCallback((flag: RegistryFlag) => setDialog({ kind: 'false-positive', flag }), [])
  const remove = async (): Promise<void> => {
    // Closed before the request, so that a refusal is seen on the page and not behind the dialog.
    closeDialog()
    const answer = await answerOf(kestroRegistry.remove(id))
    // The dossier stays open, and onDeleted is not called.
    if (!answer.ok) return refuse(answer)
    showToast({ tone: 'success', text: t('ktRgDeleted') })
    onDeleted()
  }
  // Turns the end of the dialog into a toast. Only 'failed' carries an action, which opens the
  // dialog again with the same report, so the file need not be saved a second time.
  const endAttaching = (report: SavedReport, outcome: AttachOutcome): void => {
    closeDialog()
    const { tone, key } = AFTER_ATTACHING[outcome]
    // Hides the retry of useDossier within this function. This one is about attaching, the other
    // about reading the subject.
    const retry = { label: t('ktRetry'), run: () => attach(report) }
    showToast({ tone, text: t(key), ...(outcome === 'failed' && { action: retry }) })
  }

  const back = <BackButton onBack={onBack}>{t('ktRgBack')}</BackButton>
  // The button appears when following was lost, or when a problem left nothing to show. A problem
  // beside a subject that is already shown, such as a refused deletion, brings only the notice.
  const notices = (
    <>
      <ProblemNotice problem={problem} />
      {(isFollowLost || (problem && !subject)) && <Button onClick={retry}>{t('ktRgRetry')}</Button>}
    </>
  )
  // Everything below relies on a subject. With a problem the bars give way to the notice, and the
  // page no longer counts as busy.
  if (!subject) {
    return (
      <PageView title={name} back={back} notices={problem && notices} takesFocus isBusy={!problem}>
        {!problem && (
          <Card title={t('ktRgStatus')}>
            <Bars lines={5} />
          </Card>
        )}
      </PageView>
    )
  }

  const { kind, checking, checkedAt, report } = subject
  return (
    <PageView
      title={subject.name}
      back={back}
      takesFocus
      isBusy={checking}
      subtitle={
        <>
          <span lang={lang}>{[registryWord(SUBJECT_KIND_WORDS, kind, lang), ...subjectIds(subject, lang)].join(' · ')}</span>
          <br />
          {checkedAt ? t('ktRgCheckedAt', { date: dayInSentence(checkedAt, lang, i18n) }) : t('ktRgNeverChecked')}
        </>
      }
      actions={
        <DossierActions
          subject={subject}
          busy={busy}
          canRun={busy.size === 0 && isCheckLeft && (!checking || isFollowLost)}
          onRun={isForced => void run('run', isForced ? { force: true } : {})}
          onViewPdf={() => void viewPdf()}
          onSavePdf={() => void savePdf()}
          onDelete={() => setDialog({ kind: 'delete' })}
        />
      }
      notices={(problem || isFollowLost) && notices}
    >
      <VerdictStrip subject={subject} />
      <FlagsCard subject={subject} busy={busy} onDecide={decide} onFalsePositive={askWhyFalse} />
      <ProfileCard subject={subject} />
      <SubjectRequisites subject={subject} />
      {report && <ReportCard report={report} />}
      <ChecksCard
        subject={subject}
        busy={busy}
        isCheckLeft={isCheckLeft}
        onRun={code => void run(code, { codes: [code] })}
        onUploadCertidao={() => void uploadCertidao()}
        onComplete={() => setDialog({ kind: 'complete' })}
      />
      <SectionsCard subject={subject} />
      {dialog?.kind === 'delete' && <DeleteSubjectDialog name={subject.name} onCancel={closeDialog} onDelete={() => void remove()} />}
      {dialog?.kind === 'attach' && <AttachDialog report={dialog.report} onClose={outcome => endAttaching(dialog.report, outcome)} />}
      {dialog?.kind === 'false-positive' && (
        <FalsePositiveDialog
          subjectId={id}
          flag={dialog.flag}
          onCancel={closeDialog}
          onSaved={saved => {
            closeDialog()
            // The answer is the whole subject, so the flags and the rest of the page are drawn
            // from it without another read.
            take(saved)
          }}
        />
      )}
      {dialog?.kind === 'complete' && (
        <CompleteDialog
          subject={subject}
          onCancel={closeDialog}
          onSaved={(saved, run) => {
            // The subject is taken in both cases, since the details are saved even if no checks
            // began. Limits come only with a run that was accepted, and otherwise the refusal is
            // shown on the page.
            closeDialog()
            take(saved)
            if (run.ok) onLimits(run.value.limits)
            else refuse(run)
          }}
        />
      )}
    </PageView>
  )
}
