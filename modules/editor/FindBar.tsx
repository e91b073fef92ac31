// Find and replace, over the upper corner of a document. The editor around it does the work.

import { ChevronDown, ChevronUp, X } from 'lucide-react'
import { useEffect, useRef, useState, type KeyboardEvent } from 'react'
import { useStrings } from '../../page/strings'
import { Button, Checkbox, IconButton, Progress, Spinner, TextField } from '../../page/ui'
import type { LongTask } from './long-task/long-task'
import { useSteady } from './long-task/use-steady'
import { EDITOR_STRINGS } from './strings'
import './find-bar.css'

export interface FindQuery {
  text: string
  matchCase: boolean
  wholeWords: boolean
}

export interface FoundMatches {
  /** From 1 on; 0 while none is selected. */
  current: number
  total: number
}

export interface FindBarProps {
  /** What is selected, and so most likely looked for. */
  initialText: string
  /** Missing until they have been counted. */
  matches: FoundMatches | undefined
  onQuery: (query: FindQuery) => void
  onNext: () => void
  onPrevious: () => void
  /** Missing, like the next, where nothing can be replaced. */
  onReplace?: (replacement: string) => void
  /** May answer how many have been replaced, where that takes a while, or is less than what was found. */
  onReplaceAll?: (replacement: string, task: LongTask) => void | Promise<number>
  onClose: () => void
  /** Options of this kind of document alone. */
  options?: readonly FindOption[]
}

interface Replacing {
  progress: { done: number; total: number }
  stop: () => void
}

interface FindOption {
  label: string
  isOn: boolean
  onChange: (isOn: boolean) => void
  /** While it takes long to do what was ticked. */
  progress?: { done: number; total: number }
}

/** The last replacement in the page's one document. A bar that is opened again with an empty field would delete what it is to replace. */
let lastReplacement = ''

export function FindBar(props: FindBarProps) {
  const { initialText, matches, onQuery, onNext, onPrevious, onReplace, onReplaceAll, onClose, options = [] } = props
  const t = useStrings(EDITOR_STRINGS)
  const field = useRef<HTMLInputElement>(null)
  const replacementField = useRef<HTMLInputElement>(null)
  const [query, setQuery] = useState<FindQuery>({ text: initialText, matchCase: false, wholeWords: false })
  const [replacement, setReplacement] = useState(lastReplacement)
  /** Told until something else is looked for. */
  const [replaced, setReplaced] = useState<number>()
  const [replacing, setReplacing] = useState<Replacing>()
  const hasNone = matches?.total === 0
  const isCounting = useSteady(query.text !== '' && !matches)
  const isReplacing = useSteady(replacing !== undefined)

  useEffect(() => field.current!.select(), [])
  useEffect(() => void (lastReplacement = replacement), [replacement])
  useEffect(() => onQuery(query), [onQuery, query])

  const lookFor = (change: Partial<FindQuery>): void => {
    setReplaced(undefined)
    setQuery({ ...query, ...change })
  }
  // Once nothing is left to replace, the buttons take no more keys.
  const replace = (run: (replacement: string) => void): void => {
    if (matches?.total === 1) field.current!.focus()
    setReplaced(undefined)
    run(replacement)
  }
  const replaceAll = async (run: NonNullable<typeof onReplaceAll>): Promise<void> => {
    field.current!.focus()
    const stopping = new AbortController()
    const { signal } = stopping
    const tell = (done: number, total: number): void => setReplacing({ progress: { done, total }, stop: () => stopping.abort() })
    const running = run(replacement, { signal, tell })
    const count = await running?.finally(() => setReplacing(undefined))
    // The replacing may have been too late to stop.
    if (!signal.aborted || count) setReplaced(count ?? matches?.total)
  }
  const works = options.flatMap(({ label, progress, onChange }) => (progress ? { label, progress, stop: () => onChange(false) } : []))
  if (isReplacing && replacing) works.push({ label: t('replaceAll'), ...replacing })
  const onKeyDown = (event: KeyboardEvent): void => {
    const isLeaving = event.key === 'Tab' && !event.shiftKey && event.target === field.current
    if (event.key === 'Escape') onClose()
    // What is typed next is meant to replace, and would be lost on the buttons between. They lie on the way back.
    else if (isLeaving && replacementField.current) {
      replacementField.current.focus()
      replacementField.current.select()
    } else if (event.key !== 'Enter' || event.target !== field.current) return
    else if (event.shiftKey) onPrevious()
    else onNext()
    event.preventDefault()
  }
  return (
    <search className="find-bar" data-region="find" aria-label={t('find')} onKeyDown={onKeyDown}>
      <div className="find-bar-row">
        <TextField
          ref={field}
          aria-label={t('find')}
          placeholder={t('find')}
          value={query.text}
          onChange={event => lookFor({ text: event.target.value })}
        />
        <output className="find-bar-count">
          {isCounting && !matches && <Spinner />}
          {replaced !== undefined
            ? t('replacedCount', { count: replaced })
            : query.text && matches && (hasNone ? t('noMatches') : t('countOf', { current: matches.current, total: matches.total }))}
        </output>
        <IconButton size="small" icon={<ChevronUp />} label={t('previousMatch')} disabled={hasNone} onClick={onPrevious} />
        <IconButton size="small" icon={<ChevronDown />} label={t('nextMatch')} disabled={hasNone} onClick={onNext} />
        <IconButton size="small" icon={<X />} label={t('close')} onClick={onClose} />
      </div>
      {onReplace && onReplaceAll && (
        <div className="find-bar-row">
          <TextField
            ref={replacementField}
            aria-label={t('replaceWith')}
            placeholder={t('replaceWith')}
            value={replacement}
            onChange={event => setReplacement(event.target.value)}
            onKeyDown={event => event.key === 'Enter' && !hasNone && onReplace(replacement)}
          />
          <Button size="small" disabled={hasNone} onClick={() => replace(onReplace)}>
            {t('replace')}
          </Button>
          <Button size="small" disabled={hasNone || replacing !== undefined} onClick={() => void replaceAll(onReplaceAll)}>
            {t('replaceAll')}
          </Button>
        </div>
      )}
      <div className="find-bar-row">
        <label className="find-bar-option">
          <Checkbox checked={query.matchCase} onChange={event => lookFor({ matchCase: event.target.checked })} />
          {t('matchCase')}
        </label>
        <label className="find-bar-option">
          <Checkbox checked={query.wholeWords} onChange={event => lookFor({ wholeWords: event.target.checked })} />
          {t('wholeWords')}
        </label>
        {options.map(({ label, isOn, onChange }, at) => (
          <label key={at} className="find-bar-option">
            <Checkbox checked={isOn} onChange={event => onChange(event.target.checked)} />
            {label}
          </label>
        ))}
      </div>
      {works.map(({ label, progress, stop }, at) => (
        <div key={at} className="find-bar-row">
          <Progress {...progress} label={label} />
          <Button size="small" onClick={() => (field.current!.focus(), stop())}>
            {t('stop')}
          </Button>
        </div>
      ))}
    </search>
  )
}
