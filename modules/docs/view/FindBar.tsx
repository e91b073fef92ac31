// Find and replace, over the upper corner of the document.

import { ChevronDown, ChevronUp, X } from 'lucide-react'
import type { Command } from 'prosemirror-state'
import { useEffect, useRef, useState, type KeyboardEvent } from 'react'
import { useStrings } from '../../../page/strings'
import { Button, Checkbox, IconButton, TextField } from '../../../page/ui'
import type { DocsEditor } from '../editing/editor'
import { find, findNext, findState, replaceAllFound, replaceFound } from '../editing/find'
import { DOCS_STRINGS } from '../strings'
import { useEditorValue } from './editor-value'

export function FindBar({ editor, onClose }: { editor: DocsEditor; onClose: () => void }) {
  const t = useStrings(DOCS_STRINGS)
  const field = useRef<HTMLInputElement>(null)
  const [query, setQuery] = useState(() => ({ text: selectedText(editor), matchCase: false, wholeWords: false }))
  const [replacement, setReplacement] = useState('')
  const { count, current } = useEditorValue(editor, ({ state }) => {
    const { matches, current: at } = findState(state)
    return { count: matches.length, current: at + 1 }
  })
  const run = (command: Command): void => void editor.run(command)

  useEffect(() => {
    field.current!.select()
  }, [])
  useEffect(() => {
    editor.run(find(query))
  }, [editor, query])
  useEffect(() => () => void editor.run(find(null)), [editor])

  const onKeyDown = (event: KeyboardEvent): void => {
    if (event.key === 'Escape') onClose()
    else if (event.key === 'Enter' && event.target === field.current) run(findNext(event.shiftKey ? -1 : 1))
    else return
    event.preventDefault()
  }
  return (
    <search className="find-bar" aria-label={t('findAndReplace')} onKeyDown={onKeyDown}>
      <div className="find-row">
        <TextField
          ref={field}
          aria-label={t('find')}
          placeholder={t('find')}
          value={query.text}
          onChange={event => setQuery({ ...query, text: event.target.value })}
        />
        <output className="find-count">{query.text && (count > 0 ? t('matchOf', { current, count }) : t('noMatches'))}</output>
        <IconButton size="small" icon={<ChevronUp />} label={t('previous')} disabled={count === 0} onClick={() => run(findNext(-1))} />
        <IconButton size="small" icon={<ChevronDown />} label={t('next')} disabled={count === 0} onClick={() => run(findNext(1))} />
        <IconButton size="small" icon={<X />} label={t('close')} onClick={onClose} />
      </div>
      <div className="find-row">
        <TextField
          aria-label={t('replaceWith')}
          placeholder={t('replaceWith')}
          value={replacement}
          onChange={event => setReplacement(event.target.value)}
        />
        <Button size="small" disabled={count === 0} onClick={() => run(replaceFound(replacement))}>
          {t('replace')}
        </Button>
        <Button size="small" disabled={count === 0} onClick={() => run(replaceAllFound(replacement))}>
          {t('replaceAll')}
        </Button>
      </div>
      <div className="find-row">
        <label className="find-option">
          <Checkbox checked={query.matchCase} onChange={event => setQuery({ ...query, matchCase: event.target.checked })} />
          {t('matchCase')}
        </label>
        <label className="find-option">
          <Checkbox checked={query.wholeWords} onChange={event => setQuery({ ...query, wholeWords: event.target.checked })} />
          {t('wholeWords')}
        </label>
      </div>
    </search>
  )
}

/** A word or a line that is selected is what most want to look for. */
function selectedText({ view }: DocsEditor): string {
  const { from, to, $from, $to } = view.state.selection
  return $from.sameParent($to) ? view.state.doc.textBetween(from, Math.min(to, from + 200)) : ''
}
