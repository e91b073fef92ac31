// How a subject stands, and below it what can be done with the whole dossier.

import { Ellipsis } from 'lucide-react'
import type { ReactNode } from 'react'
import type { RegistrySubject } from '../../../../main/service/records/registry'
import { useI18n } from '../../strings'
import { Button, IconButton, MenuButton, MenuItem, Spinner } from '../../../ui'
import { Badge } from '../../patterns'
import { REGISTRY_LANG as lang } from '../language'
import { profileStatusTone, profileStatusWord, subjectStatusTone, subjectStatusWord } from '../words'

/**
 * Shows the state of the subject as badges and offers the actions on the whole dossier, with the
 * rarer ones in a menu. It keeps no state and starts nothing itself: busy and canRun decide what
 * is off, and each press goes to the parent. A plain and a forced run share one callback and one
 * condition.
 */
export interface DossierActionsProps {
  subject: RegistrySubject
  /** "run", "view" and "pdf" among others. */
  busy: ReadonlySet<string>
  /**
   * Worked out by the parent, which also looks at the checks left and at a lost follow-up. Do not
   * replace it by a test of busy alone.
   */
  canRun: boolean
  /**
   * False comes from the button, true from the menu item.
   */
  onRun: (isForced: boolean) => void
  onViewPdf: () => void
  onSavePdf: () => void
  onDelete: () => void
}

/**
 * The register's own status text goes before the general word, which also steps in when that text
 * is empty. Without a profile only the status of the subject is shown.
 */
export function DossierActions({ subject, busy, canRun, onRun, onViewPdf, onSavePdf, onDelete }: DossierActionsProps) {
  const { t } = useI18n()
  const { profile, status, checking } = subject
  // One request at a time: any of them turns off viewing, saving and deleting. Viewing also waits
  // for the end of the checks, saving does not.
  const isBusy = busy.size > 0
  return (
    <div className="dossier-actions">
      <div>
        {profile && (
          <Badge tone={profileStatusTone(profile.status)} lang={lang}>
            {profile.statusText || profileStatusWord(profile.status, lang)}
          </Badge>
        )}
        <Badge tone={subjectStatusTone(status)} lang={lang}>
          {subjectStatusWord(status, lang)}
        </Badge>
      </div>
      <div>
        <Action isOff={!canRun} onPress={() => onRun(false)}>
          {t(busy.has('run') ? 'ktRgChecking' : 'ktRgRefresh')}
        </Action>
        <Action
          isOff={checking || isBusy}
          isUnderWay={busy.has('view')}
          tip={t(checking ? 'ktRgViewPending' : 'ktRgViewHint')}
          onPress={onViewPdf}
        >
          {t(busy.has('view') ? 'ktRgViewBusy' : 'ktRgView')}
        </Action>
        <Action isOff={isBusy} isUnderWay={busy.has('pdf')} onPress={onSavePdf}>
          {t(busy.has('pdf') ? 'ktRgPdfBusy' : 'ktRgPdf')}
        </Action>
        <MenuButton align="end" button={<IconButton look="plain" icon={<Ellipsis />} label={t('ktRgMoreActions')} />}>
          <MenuItem isDisabled={!canRun} onPick={() => onRun(true)}>
            <span data-tip={t('ktRgRefreshForceHint')}>{t('ktRgRefreshForce')}</span>
          </MenuItem>
          <MenuItem tone="danger" isDisabled={isBusy} onPick={onDelete}>
            {t('ktRgDelete')}
          </MenuItem>
        </MenuButton>
      </div>
    </div>
  )
}

interface ActionProps {
  isOff: boolean
  /**
   * Adds the spinner and aria-busy. The refresh button goes without it and changes only its text.
   */
  isUnderWay?: boolean
  tip?: string
  onPress: () => void
  children: ReactNode
}

/** While it is off it keeps the focus, and tells why. */
function Action({ isOff, isUnderWay, tip, onPress, children }: ActionProps) {
  // A button with aria-disabled still takes clicks, so the handler has to go as well.
  return (
    <Button aria-disabled={isOff} aria-busy={isUnderWay} aria-description={tip} data-tip={tip} onClick={isOff ? undefined : onPress}>
      {isUnderWay && <Spinner />}
      {children}
    </Button>
  )
}
