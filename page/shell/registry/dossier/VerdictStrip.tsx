// What the checks add up to, and what makes that incomplete.

import { brandLangOf } from '../../../../common'
import type { RegistrySubject } from '../../../../main/service/records/registry'
import { useI18n } from '../../strings'
import { Progress, Spinner } from '../../../ui'
import { pluralWord, registryMoment } from '../formats'
import { REGISTRY_LANG as lang } from '../language'
import { Counters } from '../parts'
import { checkProgress, failedChecks, nextAttemptAt, unavailableChecks } from '../subjects'
import { checkLabel, subjectStatusTone, subjectStatusWord } from '../words'

/**
 * The notes do not exclude one another: running checks, unavailable sources, failed checks and
 * hidden findings can all stand at once, each under its own condition.
 */
export function VerdictStrip({ subject }: { subject: RegistrySubject }) {
  const { t, lang: pageLang } = useI18n()
  const { status, openFlags, checking, hiddenFlags } = subject
  // One pair feeds both the sentence and the bar, so the two cannot disagree.
  const { answered, total } = checkProgress(subject)
  // Used only when some check is unavailable. Without a next attempt the note takes the wording
  // that names no time.
  const nextAttempt = nextAttemptAt(subject)
  // The failed checks are named in the register's language, like the status word. The plural for
  // hidden findings follows the page's language instead, since it stands inside a sentence of the
  // page.
  const failed = failedChecks(subject).map(({ code }) => checkLabel(code, lang))
  return (
    <section className="verdict" aria-label={t('ktRgStatus')}>
      <p className="verdict-word" data-tone={subjectStatusTone(status)}>
        <small>{t('ktRgStatus')}</small> <strong lang={lang}>{subjectStatusWord(status, lang)}</strong>
      </p>
      <Counters counts={openFlags} />
      <div className="verdict-notes">
        {checking && (
          <div className="verdict-progress" role="status">
            <Spinner />
            {t('ktRgProgress', { answered, total })}
            <Progress done={answered} total={total} label={t('ktRgProgress', { answered, total })} />
          </div>
        )}
        {unavailableChecks(subject).length > 0 && (
          <p>{nextAttempt ? t('ktRgUnavailable', { when: registryMoment(nextAttempt, lang) }) : t('ktRgUnavailableNoTime')}</p>
        )}
        {failed.length > 0 && <p>{t('ktRgFailedNote', { checks: failed.join(', ') })}</p>}
        {hiddenFlags > 0 && (
          <p>{t('ktRgHiddenFlags', { n: hiddenFlags, flags: pluralWord(t('ktRgWordFlags'), hiddenFlags, brandLangOf(pageLang)) })}</p>
        )}
      </div>
    </section>
  )
}
