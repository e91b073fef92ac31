// Who may open the document, and who may change what in it.

import { useState } from 'react'
import { useStrings } from '../../../page/strings'
import { Button, Checkbox, Dropdown, Field, Option } from '../../../page/ui'
import { useStore } from '../../editor'
import type { DocsEditor } from '../editing/editor'
import { DOCS_STRINGS } from '../strings'
import type { GroupProps } from './group'
import { PasswordDialog } from './PasswordDialog'

/**
 * Shows what protects the document and lets the user change it. protectionOf condenses the
 * editor's settings into a few plain values, which both the one-line state and the full group read
 * through useStore, so the two agree. Changes go the other way: most controls set the asking
 * state, which opens one PasswordDialog at a time, and its answer ends in editor.setSettings or,
 * for the password to open, in session.setPassword. Changing a protection that carries a hash
 * first has to pass isPassword.
 */
const ALLOWED = {
  '': 'allowAll',
  readOnly: 'allowReading',
  comments: 'allowComments',
  trackedChanges: 'allowTracked',
  forms: 'allowForms',
} as const

type Allowed = keyof typeof ALLOWED
/**
 * The dialog that is open. The object form also carries the choice that waits for the password, so
 * that it can be applied once the password has proved right.
 */
type Asking = 'open' | 'change' | 'lift' | { unlock: Allowed }

function protectionOf(editor: DocsEditor) {
  const { settings, shown, protection } = editor
  // Undefined in the settings means that nothing was set there, so the shown value counts. Null
  // means that it was taken out and must not fall back, which is why the test is for undefined and
  // a plain ?? would not do.
  const { hash, recommended } = (settings.writeProtection === undefined ? shown.writeProtection : settings.writeProtection) ?? {}
  // A protection that is not enforced counts as none. An enforced one of a kind that ALLOWED does
  // not list is treated as readOnly, the strictest reading, instead of as no protection.
  const allowed: Allowed = protection?.enforced ? (protection.edit in ALLOWED ? (protection.edit as Allowed) : 'readOnly') : ''
  return {
    allowed,
    hasLiftPassword: protection?.hash !== undefined,
    isAdvised: recommended === true,
    hasChangePassword: hash !== undefined,
    isOnlyRead: editor.isOnlyRead,
  }
}

export function ProtectionState({ desk: { editor, session } }: GroupProps) {
  const t = useStrings(DOCS_STRINGS)
  const hasPassword = useStore(session.store, snapshot => snapshot.hasPassword)
  const { allowed, isAdvised, hasChangePassword } = useStore(editor, () => protectionOf(editor))
  // An enforced protection wins over everything else; after it come the passwords, and the advice
  // to read only shows when neither is there.
  if (allowed) return t(ALLOWED[allowed])
  return hasPassword || hasChangePassword ? t('password') : isAdvised ? t('readingAdvised') : t('off')
}

export function ProtectionGroup({ desk }: GroupProps) {
  const { api, editor, session } = desk
  const t = useStrings(DOCS_STRINGS)
  const [asking, setAsking] = useState<Asking>()
  const hasPassword = useStore(session.store, snapshot => snapshot.hasPassword)
  const { allowed, hasLiftPassword, isAdvised, hasChangePassword, isOnlyRead } = useStore(editor, () => protectionOf(editor))
  // The existing protection is spread first, so going from readOnly to comments keeps its hash and
  // salt; a new hash comes after it and replaces the old one. An empty choice writes null, which
  // takes the whole protection out, password included.
  const allow = (edit: Allowed, hash?: Hash): void =>
    editor.setSettings({ protection: edit ? { ...(allowed && editor.protection), ...hash, edit, enforced: true } : null })
  // With a hash present nothing is changed yet: the choice is parked in asking, and the dropdown
  // keeps its old value, as that comes from the settings.
  const pick = (edit: Allowed): void => (editor.protection?.hash ? setAsking({ unlock: edit }) : allow(edit))
  const advise = (isOn: boolean): void => {
    // The default applies to undefined alone. A null from a removed password stays null and
    // spreads to nothing, so the shown hash does not come back when the advice is ticked.
    const { writeProtection = editor.shown.writeProtection } = editor.settings
    editor.setSettings({ writeProtection: { ...writeProtection, recommended: isOn || undefined } })
  }
  return (
    <fieldset className="section-fields" disabled={isOnlyRead}>
      <Field label={t('allow')}>
        <Dropdown
          ariaLabel={t('allow')}
          value={allowed}
          options={Object.entries(ALLOWED).map(([value, key]) => ({ value, label: t(key) }))}
          onPick={value => pick(value as Allowed)}
        />
      </Field>
      {allowed && !hasLiftPassword && (
        <Button size="small" onClick={() => setAsking('lift')}>
          {t('setLiftPassword')}…
        </Button>
      )}
      <Option>
        <Checkbox checked={isAdvised} onChange={event => advise(event.target.checked)} />
        {t('adviseReading')}
      </Option>
      <Button size="small" onClick={() => setAsking('open')}>
        {hasPassword ? t('changeOpenPassword') : t('setOpenPassword')}…
      </Button>
      <Button size="small" onClick={() => setAsking('change')}>
        {hasChangePassword ? t('changeWritePassword') : t('setWritePassword')}…
      </Button>
      {asking === 'open' && (
        <PasswordDialog
          title={t('setOpenPassword')}
          note={t('openPasswordNote')}
          isNew
          onRemove={hasPassword ? () => session.setPassword(null) : undefined}
          onPassword={password => session.setPassword(password)}
          onClose={() => setAsking(undefined)}
        />
      )}
      {asking === 'change' && (
        <PasswordDialog
          title={t('setWritePassword')}
          note={t('writePasswordNote')}
          isNew
          onRemove={
            hasChangePassword
              ? async () => (editor.setSettings({ writeProtection: isAdvised ? { recommended: true } : null }), true)
              : undefined
          }
          onPassword={async password => {
            // Hashing comes before any setting is touched, so a failure here leaves the old
            // password in place.
            const hash = await api.passwordHash(password)
            // Built anew instead of spread over the old value, so nothing of the former hash stays
            // behind; the advice is the one thing carried over.
            editor.setSettings({ writeProtection: { ...(isAdvised && { recommended: true }), ...hash } })
            return true
          }}
          onClose={() => setAsking(undefined)}
        />
      )}
      {asking === 'lift' && (
        <PasswordDialog
          title={t('setLiftPassword')}
          note={t('liftPasswordNote')}
          isNew
          onPassword={async password => {
            // Passes the present kind again, so that only the hash is added and what is allowed
            // stays the same.
            allow(allowed, await api.passwordHash(password))
            return true
          }}
          onClose={() => setAsking(undefined)}
        />
      )}
      {typeof asking === 'object' && (
        <PasswordDialog
          title={t('protection')}
          note={t('protectionPassword')}
          onPassword={async password => {
            // The protection is read when the password is given, not when the dialog was opened.
            const isRight = await isPassword(api, password, editor.protection ?? {})
            if (isRight) allow(asking.unlock)
            return isRight
          }}
          onClose={() => setAsking(undefined)}
        />
      )}
    </fieldset>
  )
}

/**
 * All fields are optional, because a protection may have been set without a password.
 */
type Hash = Partial<Awaited<ReturnType<GroupProps['desk']['api']['passwordHash']>>>

/** What the document was protected with. Without a number of rounds it is the usual one. */
export async function isPassword(
  api: GroupProps['desk']['api'],
  password: string,
  { hash, salt = '', spinCount = 100_000, algorithmSid = 14 }: Hash,
): Promise<boolean> {
  // A hash can only be compared when it was made with the same salt, rounds and algorithm, so the
  // stored ones are handed over instead of letting passwordHash choose its own.
  return (await api.passwordHash(password, { salt, spinCount, algorithmSid })).hash === hash
}
