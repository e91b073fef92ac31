// Every check of a subject: how it stands, what it still needs, and those that run only when they are asked for.

import type { RegistryCheck, RegistrySubject } from '../../../../main/service/records/registry'
import type { Texts } from '../../../strings'
import { useI18n, type ShellKey } from '../../strings'
import { Button, Spinner } from '../../../ui'
import { Card, DataTable } from '../../patterns'
import { registryDay, registryMoment } from '../formats'
import { REGISTRY_LANG as lang } from '../language'
import { SourceLink } from '../parts'
import { CHECK_RESULT_WORDS, CHECK_STATUS_WORDS, checkLabel, missingWord, registryWord, type RegistryLang } from '../words'

/** The extract of the Portuguese commercial register, which the user has as a file. */
const CERTIDAO_CHECK = 'pt_certidao'

/** Where a certidão permanente is opened by its code. */
const CERTIDAO_SITE = 'https://registo.justica.gov.pt/'

/**
 * The card keeps no state of its own. What is running comes from the subject and from busy, and
 * each press goes back to the parent through a callback.
 */
export interface ChecksCardProps {
  subject: RegistrySubject
  /** "certidao" and the codes of checks among others. */
  busy: ReadonlySet<string>
  /**
   * When false, the runs of single checks and the certidão upload are off. Entering missing
   * details does not depend on it.
   */
  isCheckLeft: boolean
  /**
   * Gets the code of one check. The parent has to hold the same code in busy while the request
   * lasts, since the button takes its "checking" text from there.
   */
  onRun: (code: string) => void
  onUploadCertidao: () => void
  onComplete: () => void
}

/**
 * Draws one row for each check and picks the action by what the check lacks. The certidão has its
 * own block. Another check that is not in the batch gets a run button once nothing is missing, and
 * until then the row names the missing details. A check of the batch gets no button, as it starts
 * with the common run. Details can be completed here only when the subject is not an organization.
 */
export function ChecksCard({ subject, busy, isCheckLeft, onRun, onUploadCertidao, onComplete }: ChecksCardProps) {
  const { t } = useI18n()
  const { kind, checks, checking } = subject
  // A request of any kind counts, not only a check: with "pdf" in busy, the run buttons here are
  // off too.
  const isIdle = busy.size === 0 && !checking
  const canSpend = isIdle && isCheckLeft
  return (
    <Card title={t('ktRgChecks')}>
      <DataTable
        caption={t('ktRgChecks')}
        hasHiddenCaption
        columns={[
          { key: 'check', label: t('ktRgColCheck') },
          { key: 'state', label: t('ktRgColState') },
          { key: 'when', label: t('ktRgColWhen') },
        ]}
      >
        {checks.map(check => {
          const { code, status, missing, inBatch, checkedAt } = check
          // The row gets an empty data-failed attribute in these two cases. Undefined leaves the
          // attribute out, so a style can match on its mere presence.
          const hasFailed = status === 'unavailable' || status === 'failed'
          // Taken from the check's own status, so the spinner also shows for a check that was
          // started by a common run and whose code is not in busy.
          const isUnderWay = isRunning(check)
          return (
            <tr key={code} className="check" data-failed={hasFailed ? '' : undefined}>
              <td className={isUnderWay || !status ? 'form-note' : undefined}>
                <span lang={lang}>{checkLabel(code, lang)}</span>
                {!inBatch && <span className="form-note"> · {t('ktRgManualOnly')}</span>}
              </td>
              <td>
                <span className="check-state">
                  {isUnderWay && <Spinner />}
                  <span lang={lang}>{checkState(check, lang, t)}</span>
                </span>
                {code === CERTIDAO_CHECK ? (
                  <CertidaoAction check={check} isUploading={busy.has('certidao')} isOff={!canSpend} onUpload={onUploadCertidao} />
                ) : (
                  <>
                    {missing.length > 0 && (
                      <p className="form-note">{t('ktRgMissing', { fields: missing.map(key => missingWord(key, lang)).join(', ') })}</p>
                    )}
                    {!inBatch && missing.length === 0 && (
                      <Button
                        size="small"
                        data-tip={t('ktRgRunCheckHint')}
                        aria-disabled={!canSpend}
                        onClick={canSpend ? () => onRun(code) : undefined}
                      >
                        {t(busy.has(code) ? 'ktRgChecking' : 'ktRgRunCheck')}
                      </Button>
                    )}
                  </>
                )}
              </td>
              <td>{checkedAt ? registryDay(checkedAt, lang) : '—'}</td>
            </tr>
          )
        })}
      </DataTable>
      {kind !== 'organization' && checks.some(({ missing }) => missing.length > 0) && (
        <div>
          <Button aria-disabled={!isIdle} onClick={isIdle ? onComplete : undefined}>
            {t('ktRgComplete')}
          </Button>
        </div>
      )}
    </Card>
  )
}

interface CertidaoActionProps {
  check: RegistryCheck
  /**
   * While this is true isOff is true as well, because "certidao" in busy means that the card is
   * not idle. That keeps a second upload from starting.
   */
  isUploading: boolean
  isOff: boolean
  onUpload: () => void
}

/**
 * The button goes away while the check is queued or running, but the link to the site stays in
 * every state. The hint shows only before the first run and while something is missing. Since
 * aria-disabled does not stop a click by itself, the handler is taken away too.
 */
function CertidaoAction({ check, isUploading, isOff, onUpload }: CertidaoActionProps) {
  const { t } = useI18n()
  const { status, missing } = check
  return (
    <div className="certidao">
      {!status && missing.length > 0 && <p className="form-note">{t('ktRgCertidaoHint')}</p>}
      {!isRunning(check) && (
        <Button
          size="small"
          data-tip={t('ktRgCertidaoCost')}
          aria-disabled={isOff}
          aria-busy={isUploading}
          onClick={isOff ? undefined : onUpload}
        >
          {isUploading && <Spinner />}
          {t(uploadText(isUploading, status !== null))}
        </Button>
      )}
      <SourceLink url={CERTIDAO_SITE}>{t('ktRgCertidaoSite')}</SourceLink>
    </div>
  )
}

/**
 * An upload under way wins over everything else. Otherwise any status counts as a run, a failed
 * one too, and the text then offers to replace the file.
 */
function uploadText(isUploading: boolean, hasRun: boolean): ShellKey {
  if (isUploading) return 'ktRgCertidaoUploading'
  return hasRun ? 'ktRgCertidaoReplace' : 'ktRgCertidaoUpload'
}

/**
 * Adds to the status word what is known beyond it. A finished check with a result reads "status:
 * result", and an unavailable one with a planned attempt reads "status, retry text with its
 * moment". If the result or the moment is absent, the word stands alone. A null status is looked
 * up as 'not-run'.
 */
function checkState({ status, result, nextAttemptAt }: RegistryCheck, lang: RegistryLang, t: Texts<ShellKey>): string {
  const word = registryWord(CHECK_STATUS_WORDS, status ?? 'not-run', lang)
  if (status === 'done' && result) return `${word}: ${registryWord(CHECK_RESULT_WORDS, result, lang)}`
  if (status === 'unavailable' && nextAttemptAt) return `${word}, ${t('ktRgRetryAt', { when: registryMoment(nextAttemptAt, lang) })}`
  return word
}

/**
 * Queued counts as running, so the upload cannot be offered while a check waits for its turn. A
 * null status gives false.
 */
function isRunning({ status }: RegistryCheck): boolean {
  return status === 'queued' || status === 'running'
}
