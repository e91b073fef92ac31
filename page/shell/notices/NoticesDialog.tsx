// Opened from the Help menu of every tab: what the program is, whose it is, and what it is made of.

import { ExternalLink } from 'lucide-react'
import { useEffect, useRef, useState, type ReactNode } from 'react'
import { BUILD_BRAND } from '../../../common'
import { FEATURED_GROUPS, PLATFORM_PACKAGE, type NoticesSummary } from '../../../main/shell/help/channels'
import { useI18n, type ShellKey } from '../strings'
import { Button, Dialog, showMessage } from '../../ui'
import { BrandMark } from '../BrandMark'
import './notices.css'

/**
 * `satisfies` checks each key against the shell's strings at compile time, while `as const` keeps
 * the literals. The order here is the order of the list on screen.
 */
const FEATURE_KEYS = [
  'ktNtFeatTemplates',
  'ktNtFeatProjects',
  'ktNtFeatCounterparty',
  'ktNtFeatPlaybooks',
  'ktNtFeatCompare',
  'ktNtFeatCalc',
  'ktNtFeatLibrary',
  'ktNtFeatScans',
] as const satisfies ShellKey[]

/**
 * The record is keyed by the ids of the featured groups, so a group added there does not compile
 * until it has a label here.
 */
const GROUP_KEYS = {
  interface: 'ktNtGroupInterface',
  documents: 'ktNtGroupDocuments',
  sheets: 'ktNtGroupSheets',
  pdf: 'ktNtGroupPdf',
  text: 'ktNtGroupText',
  service: 'ktNtGroupService',
} as const satisfies Record<(typeof FEATURED_GROUPS)[number]['id'], ShellKey>

/**
 * The id of the group below which the row for the suite is put. If no group had this id, that row
 * would not appear at all.
 */
const SUITE_AFTER = 'sheets'

/** Undefined before the answer, null when there is none. */
type Summary = NoticesSummary | null | undefined

/** One that is asked for while something else is in front shows itself afterwards. */
export function NoticesDialog({ isVisible }: { isVisible: boolean }) {
  // The state lives here and not in `Notices`: while `isVisible` is false the dialog is not
  // rendered, but `isOpen` stays true, so it comes up as soon as the page is visible again.
  const [isOpen, setIsOpen] = useState(false)
  const [version, setVersion] = useState('')
  const [summary, setSummary] = useState<Summary>()
  useEffect(() => kestroNotices.onShow(() => setIsOpen(true)), [])
  useEffect(() => {
    // Nothing is asked for until the dialog opens, and each opening asks again. Answers from an
    // earlier opening stay on display until the new ones replace them.
    if (!isOpen) return undefined
    let isAwaited = true
    // Wraps a setter so that it does nothing once this run of the effect is over. Each run has its
    // own `isAwaited`: after a quick close and reopen, a late answer to the first request cannot
    // overwrite that of the second. The comma in `<Answer,>` keeps the type parameter from being
    // read as a JSX tag.
    const whenAwaited =
      <Answer,>(take: (answer: Answer) => void) =>
      (answer: Answer): void => {
        if (isAwaited) take(answer)
      }
    // The two requests are independent, so one can fail while the other still fills its part. An
    // empty version leaves out the version text and keeps the badge.
    ruVadaze.getAppVersion().then(
      whenAwaited(setVersion),
      whenAwaited(() => setVersion('')),
    )
    // A failure is stored as null and not left undefined: null brings up the hint that licences
    // are unavailable, undefined shows neither hint nor numbers.
    kestroNotices.summary().then(
      whenAwaited(setSummary),
      whenAwaited(() => setSummary(null)),
    )
    return () => {
      isAwaited = false
    }
  }, [isOpen])
  // This return has to stay below the hooks, which must run in the same order on every render. A
  // build whose brand has no `legal` part shows nothing, even when asked.
  if (!isOpen || !isVisible || !BUILD_BRAND.legal) return null
  return <Notices version={version} summary={summary} rightsHolder={BUILD_BRAND.legal.rightsHolder} onClose={() => setIsOpen(false)} />
}

interface NoticesProps {
  version: string
  summary: Summary
  rightsHolder: string
  onClose: () => void
}

function Notices({ version, summary, rightsHolder, onClose }: NoticesProps) {
  const { t } = useI18n()
  // Given both to the button and to the dialog as `initialFocus`, so the keyboard starts at the
  // closing button.
  const close = useRef<HTMLButtonElement>(null)
  const openFullList = (): void => {
    // The promise tells whether the list was opened; the message appears when the answer is false.
    void kestroNotices.openFullList().then(isOpen => isOpen || showMessage(t('ktNtFullListFailed')))
  }
  return (
    <Dialog
      title={t('ktNtTitle')}
      size="large"
      initialFocus={close}
      onClose={onClose}
      actions={
        <Button ref={close} look="primary" onClick={onClose}>
          {t('ktNtClose')}
        </Button>
      }
    >
      <div className="notices">
        <header className="notices-product">
          <BrandMark sizePx={48} />
          <div>
            <strong>{t('ktNtProduct')}</strong>
            <p>
              {version && t('ktNtVersion', { v: version })} <span className="notices-badge">{t('ktNtBeta')}</span>
            </p>
          </div>
        </header>
        <Section title={t('ktNtAboutTitle')}>
          <p>{t('ktNtAboutBody')}</p>
          <ul>
            {FEATURE_KEYS.map(key => (
              <li key={key}>{t(key)}</li>
            ))}
          </ul>
          <dl>
            <Row label={t('ktNtRightsHolder')}>{rightsHolder}</Row>
            <Row label={t('ktNtTerms')}>
              <button type="button" className="settings-link" onClick={() => void kestroNotices.openTerms()}>
                {t('ktNtTermsLink')} <ExternalLink size={12} aria-hidden />
              </button>
            </Row>
          </dl>
        </Section>
        <Section title={t('ktNtLibsTitle')}>
          <Libraries summary={summary} />
        </Section>
        <Section title={t('ktNtLicTitle')}>
          {summary === null && <p className="notices-hint">{t('ktNtLicUnavailable')}</p>}
          {summary && <Licences summary={summary} />}
          <p className="notices-hint">{t('ktNtLicNote')}</p>
          {summary && (
            <button type="button" className="settings-link" onClick={openFullList}>
              {t('ktNtFullList')} <ExternalLink size={12} aria-hidden />
            </button>
          )}
        </Section>
      </div>
    </Dialog>
  )
}

function Libraries({ summary }: { summary: Summary }) {
  const { t } = useI18n()
  // Gives an empty string while the summary is awaited, when it failed, and when it does not know
  // the package, so a title can stand without details. The leading space parts the text from the
  // title before it, as in " 1.2.3 · MIT".
  const details = (name: string): string => {
    const component = summary?.components[name]
    return component ? ` ${component.version} · ${licenseLabel(component.license, t('ktNtLicOther'))}` : ''
  }
  return (
    <dl>
      <Row label={t('ktNtPlatform')}>
        Node.js{details(PLATFORM_PACKAGE)}, Chromium · {t('ktNtEngineLicence')}
      </Row>
      {FEATURED_GROUPS.flatMap(({ id, components }) => {
        // Without a summary all featured names are listed. With one, those missing from it drop
        // out: a group of three with one known package shows one line, and a group with none loses
        // its whole row.
        const shown = Object.entries<string>(components).filter(([name]) => !summary || summary.components[name])
        return [
          shown.length > 0 && (
            <Row key={id} label={t(GROUP_KEYS[id])}>
              {shown.map(([name, title]) => (
                <div key={name}>
                  {title}
                  <span className="notices-hint">{details(name)}</span>
                </div>
              ))}
            </Row>
          ),
          id === SUITE_AFTER && (
            <Row key="suite" label={t('ktNtGroupSuite')}>
              {t('ktNtSuiteName')}
              <span className="notices-hint"> · Apache 2.0</span>
            </Row>
          ),
        ]
      })}
    </dl>
  )
}

/**
 * Needs a summary that has arrived. In the bar each span grows by its count, so 30 and 10 share
 * the room 3 to 1. In the legend a share is never below 1 %: 2 of 900 rounds to 0 and is shown as
 * 1 %, so the shares may add up to more than 100. With no packages the share is left out, which
 * avoids a division by zero.
 */
function Licences({ summary: { packages, fonts, licenses } }: { summary: NoticesSummary }) {
  const { t } = useI18n()
  return (
    <>
      <p>
        <strong>{packages}</strong> {t('ktNtLicPackages')}
        {fonts > 0 && (
          <>
            {' · '}
            <strong>{fonts}</strong> {t('ktNtLicFonts')}
          </>
        )}
      </p>
      <div className="notices-bar" aria-hidden>
        {licenses.map(({ license, count }) => (
          <span key={license} style={{ flexGrow: count }} />
        ))}
      </div>
      <ul className="notices-legend">
        {licenses.map(({ license, count }) => (
          <li key={license}>
            {licenseLabel(license, t('ktNtLicOther'))}{' '}
            <span className="notices-hint">
              {count}
              {packages > 0 && ` · ${Math.max(1, Math.round((count / packages) * 100))} %`}
            </span>
          </li>
        ))}
      </ul>
    </>
  )
}

/**
 * `other` is a collective entry and not the name of a licence, so the caller passes its translated
 * label. Other names are shown as they come, apart from the one spelled without its hyphens.
 */
function licenseLabel(license: string, other: string): string {
  if (license === 'other') return other
  return license === 'Apache-2.0' ? 'Apache 2.0' : license
}

function Section({ title, children }: { title: string; children: ReactNode }) {
  return (
    <section>
      <h3>{title}</h3>
      {children}
    </section>
  )
}

/**
 * Has to stand inside a `dl`, where a `div` may group a term with its description.
 */
function Row({ label, children }: { label: string; children: ReactNode }) {
  return (
    <div className="notices-row">
      <dt>{label}</dt>
      <dd>{children}</dd>
    </div>
  )
}
