// All sources of the document, in the Format panel.

import { Plus, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { useStrings } from '../../../page/strings'
import { Button, IconButton } from '../../../page/ui'
import { useStore } from '../../editor'
import type { GroupProps } from './group'
import { DOCS_STRINGS } from '../strings'
import { SourceForm } from '../popovers/SourceForm'
import { deleteSource, putSource, sourceText, sourcesOf } from '../editing/contents/sources'

/**
 * Lists the sources of the document and lets the user add, change and delete them. The number and
 * the list both come from sourcesOf, read from the current document, so they follow each command
 * that is run. One state value decides whether the list or the form is shown.
 */
export function SourcesState({ desk: { editor } }: GroupProps) {
  return useStore(editor, ({ state }) => sourcesOf(state.doc, editor.shown).length)
}

export function SourcesGroup({ desk: { editor } }: GroupProps) {
  const t = useStrings(DOCS_STRINGS)
  const sources = useStore(editor, ({ state }) => sourcesOf(state.doc, editor.shown))
  /** The tag of the one that is written; empty for a new one. */
  const [written, setWritten] = useState<string>()
  // The test is for undefined, because the empty string is falsy and yet has to open the form. No
  // source is found for it then, and the form starts without one.
  if (written !== undefined) {
    return (
      <SourceForm
        source={sources.find(({ tag }) => tag === written)}
        onCancel={() => setWritten(undefined)}
        onPut={source => {
          // Passes the tag the source had before, so the edited entry can be found even if the
          // form changed its tag. For a new source the empty string becomes undefined.
          editor.run(putSource(source, written || undefined, editor.shown))
          setWritten(undefined)
        }}
      />
    )
  }
  return (
    <>
      <ul className="name-list">
        {sources.map(source => (
          <li key={source.tag}>
            <Button look="quiet" size="small" title={sourceText(source)} onClick={() => setWritten(source.tag)}>
              {sourceText(source)}
            </Button>
            <IconButton
              size="small"
              icon={<Trash2 />}
              label={t('deleteSource')}
              onClick={() => editor.run(deleteSource(source.tag, editor.shown))}
            />
          </li>
        ))}
      </ul>
      <Button size="small" onClick={() => setWritten('')}>
        <Plus />
        {t('newSource')}
      </Button>
    </>
  )
}
