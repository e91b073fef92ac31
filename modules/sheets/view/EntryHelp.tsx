// Beneath the field in which a formula is typed: how the word may go on, or which argument comes next.

import { useEffect, useRef } from 'react'
import { useStrings } from '../../../page/strings'
import { Button } from '../../../page/ui'
import { useStore } from '../../editor'
import { argumentNames } from '../formula/argument-names'
import { wordsOfFunction } from '../formula/function-words'
import { argumentSign, englishFunction, englishWriting, localFunction } from '../formula/local-writing'
import { callAt } from '../formula/tokens'
import { SHEETS_STRINGS } from '../strings'
import type { Desk } from '../desk/desk'
import './entry-help.css'

/**
 * Joins the field to its list for screen readers: `comboboxOf` names this id, and the list and its
 * options carry it.
 */
const LIST_ID = 'formula-suggestions'
const optionId = (index: number): string => `${LIST_ID}-${index}`

/** For the field that has the keys: the list belongs to it. */
export function comboboxOf({ entry, completion }: Desk, place: 'cell' | 'bar'): Record<string, string> {
  // Read straight from the snapshot, without subscribing. Whoever uses these attributes must ask
  // again when the completion changes, as the formula bar does.
  const { suggestions, marked } = completion.snapshot
  // The suggestions are shared by the cell's field and the bar, so only the one in which the entry
  // takes place may claim the list.
  const isExpanded = suggestions.length > 0 && entry.snapshot.place === place
  return isExpanded
    ? { role: 'combobox', 'aria-expanded': 'true', 'aria-controls': LIST_ID, 'aria-activedescendant': optionId(marked) }
    : { role: 'textbox' }
}

/**
 * Shows one thing at a time: a fault or refusal comes before suggestions, and these before the
 * help on arguments. It draws only where the entry is open.
 */
export function EntryHelp({ desk, place }: { desk: Desk; place: 'cell' | 'bar' }) {
  const t = useStrings(SHEETS_STRINGS)
  const { entry, completion } = desk
  const { isHere, fault, refusal, text, caret } = useStore(entry, snapshot => ({
    isHere: snapshot.isOpen && snapshot.place === place,
    fault: snapshot.fault?.fault,
    refusal: snapshot.refusal,
    text: snapshot.text,
    caret: snapshot.caret,
  }))
  const { suggestions, marked } = useStore(completion, snapshot => snapshot)
  const list = useRef<HTMLUListElement>(null)
  // Keeps the marked suggestion in sight when the arrow keys move past the edge of the list.
  // Suggestions and list items have the same index, so nothing else may be put among the `ul`'s
  // children.
  useEffect(() => {
    list.current?.children[marked]?.scrollIntoView({ block: 'nearest' })
  }, [marked, suggestions])
  if (!isHere) return null
  // A fault has words of its own in the tables, while a refusal brings its text and perhaps a
  // remedy.
  if (fault || refusal) {
    const remedy = refusal?.remedy
    return (
      <div className="entry-help entry-fault" role="alert">
        {fault ? t(`fault-${fault}`) : refusal?.text}
        {remedy && (
          <Button
            size="small"
            onMouseDown={event => event.preventDefault()}
            onClick={() => {
              // The remedy runs first, so that the commit after it tries the entry again under
              // what has changed.
              remedy.run()
              entry.commit()
            }}
          >
            {remedy.words}
          </Button>
        )}
      </div>
    )
  }
  const { decimal } = desk.rules().separators
  // Only a formula gets help on arguments, and only the text before the caret counts: in
  // `=SUM(1,2)` with the caret after `1`, the call is still at its first argument.
  if (suggestions.length === 0) return text.startsWith('=') && <CallHelp before={text.slice(0, caret)} decimal={decimal} />
  // The sign between arguments depends on the decimal sign, since a comma cannot well serve as
  // both.
  const sign = `${argumentSign(decimal)} `
  return (
    <ul ref={list} id={LIST_ID} className="entry-help entry-suggestions" role="listbox" aria-label={t('suggestions')}>
      {suggestions.map(({ kind, name }, index) => (
        <li
          key={`${kind} ${name}`}
          id={optionId(index)}
          role="option"
          aria-selected={index === marked}
          // The field keeps the keys.
          onMouseDown={event => event.preventDefault()}
          onClick={() => completion.take(index)}
        >
          {name}
          {kind === 'function' && index === marked && (
            <>
              <small>({argumentNames(englishFunction(name))!.join(sign)})</small>
              <small className="entry-about">{wordsOfFunction(englishFunction(name))}</small>
            </>
          )}
        </li>
      ))}
    </ul>
  )
}

/** `before` is the formula up to the caret. */
function CallHelp({ before, decimal }: { before: string; decimal: string }) {
  // The call is looked up in the English writing, and the function's name is turned back only for
  // display. The translated text may differ in length from `before`, so the caret's place is the
  // end of `written`.
  const written = englishWriting(before, decimal)
  const call = callAt(written, written.length)
  const names = call && argumentNames(call.name)
  // Outside a call, or in a function whose arguments are not known, there is nothing to show.
  if (!call || !names) return null
  // What goes on and on is marked at its end.
  const current = Math.min(call.argument, names.length - 1)
  // With three names, the fifth argument has index 4 and is held at 2, so the last name stays
  // bold.
  return (
    <p className="entry-help" role="status">
      {localFunction(call.name)}(
      {names.map((name, index) => (
        <span key={name}>
          {index > 0 && `${argumentSign(decimal)} `}
          {index === current ? <b>{name}</b> : name}
        </span>
      ))}
      )
    </p>
  )
}
