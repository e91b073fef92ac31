// What others would find in the document: changes, comments, ink and names, to be taken out before it is sent.

import { useDeferredValue, useState, type ReactNode } from 'react'
import { useStrings } from '../../../page/strings'
import { Button, Checkbox, Option } from '../../../page/ui'
import { useStore } from '../../editor'
import { commentsOf } from '../editing/comments'
import type { DocsEditor } from '../editing/editor'
import { deleteAllComments, deleteInk } from '../editing/inspection'
import { settleChanges } from '../editing/tracking/settle-changes'
import { countChanges } from '../editing/review/changes'
import { DOCS_STRINGS } from '../strings'
import type { GroupProps } from './group'
import { SeveralInPdf } from './SeveralInPdf'

/** Counted when the user rests. */
function useFindings(editor: DocsEditor) {
  // The deferred document lets typing go first and the counts follow, so what is shown may lag a
  // moment behind the text. Everything taken from doc below, its settings included, lags in the
  // same way.
  const doc = useDeferredValue(useStore(editor, ({ state }) => state.doc))
  const { settings } = doc.attrs
  // Changes held outside the text are added only while settled is null. Ink has two sources as
  // well: with 3 shown inks and blocks that carry 1 and 2, the count is 6, and once the settings
  // have inks of their own it is 3. For the names, an explicit false in the settings beats a true
  // in the shown value, because ?? passes over null and undefined only.
  return {
    changes: countChanges(doc) + (doc.attrs.settled === null ? editor.shown.otherChanges : 0),
    comments: commentsOf(doc, editor.shown.comments).length,
    inks: (settings.inks ? 0 : editor.shown.inks.length) + doc.children.reduce((sum, { attrs }) => sum + (attrs.inks?.length ?? 0), 0),
    isAlwaysNameless: (settings.removePersonalInfo ?? editor.shown.removePersonalInfo) as boolean,
    isNameless: settings.isNameless === true,
  }
}

export function SendingState({ desk: { editor } }: GroupProps) {
  const t = useStrings(DOCS_STRINGS)
  const { changes, comments } = useFindings(editor)
  // One kind is enough for the findings, and both numbers go into the text: 0 changes and 2
  // comments still name both.
  return changes + comments > 0 ? t('findings', { changes, comments }) : t('nothingFound')
}

/**
 * Each finding has its own button, which runs an editing command or sets a setting. Nothing here
 * keeps the counts: they come back from the document through useFindings after the command has
 * changed it.
 */
export function SendingGroup({ desk }: GroupProps) {
  const { editor, format } = desk
  const t = useStrings(DOCS_STRINGS)
  // Settling changes needs canDecide on top of canEdit, so its two buttons can be off while the
  // rest of the fieldset works.
  const { canEdit, canDecide } = useStore(format, now => now)
  // The dialog is mounted only while this is true, so its list of documents starts afresh at each
  // opening. Its button stands outside the fieldset and therefore also works when the document may
  // not be edited.
  const [isMerging, setMerging] = useState(false)
  const { changes, comments, inks, isAlwaysNameless, isNameless } = useFindings(editor)
  return (
    <>
      <fieldset className="section-fields" disabled={!canEdit}>
        <Finding words={t('changesFound', { count: changes })}>
          {([true, false] as const).map(isAccepted => (
            <Button
              key={String(isAccepted)}
              size="small"
              disabled={changes === 0 || !canDecide}
              onClick={() => editor.run(settleChanges(isAccepted, true))}
            >
              {t(isAccepted ? 'acceptAll' : 'rejectAll')}
            </Button>
          ))}
        </Finding>
        <Finding words={t('commentsFound', { count: comments })}>
          <Button size="small" disabled={comments === 0} onClick={() => editor.run(deleteAllComments(editor.comments))}>
            {t('deleteComments')}
          </Button>
        </Finding>
        {inks > 0 && (
          <Finding words={t('inkFound', { count: inks })}>
            <Button size="small" onClick={() => editor.run(deleteInk)}>
              {t('deleteInk')}
            </Button>
          </Finding>
        )}
        <Finding words={t('personalData')}>
          <Button size="small" disabled={isNameless || isAlwaysNameless} onClick={() => editor.setSettings({ isNameless: true })}>
            {isNameless || isAlwaysNameless ? t('goesWithSave') : t('removeNames')}
          </Button>
        </Finding>
        <Option>
          <Checkbox checked={isAlwaysNameless} onChange={event => editor.setSettings({ removePersonalInfo: event.target.checked })} />
          {t('removeNamesAlways')}
        </Option>
      </fieldset>
      <Button size="small" onClick={() => setMerging(true)}>
        {t('severalInPdf')}…
      </Button>
      {isMerging && <SeveralInPdf desk={desk} onClose={() => setMerging(false)} />}
    </>
  )
}

/**
 * One row: the words first, then whatever buttons are passed as children, so a finding can offer
 * one action or, as the changes do, two.
 */
function Finding({ words, children }: { words: string; children: ReactNode }) {
  return (
    <div className="finding">
      <span>{words}</span>
      {children}
    </div>
  )
}
