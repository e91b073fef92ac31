// At the header or footer that is being edited: which pages share it, and what is often put there.

import { ArrowDown, ArrowUp, Hash } from 'lucide-react'
import { useEffect, useState } from 'react'
import { createPortal } from 'react-dom'
import { useStrings } from '../../../page/strings'
import { Button, MenuButton } from '../../../page/ui'
import { CommandItem, CommandWord, useStore } from '../../editor'
import { leaveStory } from '../layout/live-story'
import { DOCS_STRINGS } from '../strings'
import type { DocsDesk } from '../desk/desk'
import { storyHere } from './story-here'

export function StoryBar({ desk: { editor, commands, actions } }: { desk: DocsDesk }) {
  const t = useStrings(DOCS_STRINGS)
  const { kind, text } = useStore(editor, () => {
    const here = storyHere(editor)
    return { kind: here?.kind, text: here ? t(here.name, here.params) : '' }
  })
  return (
    <>
      {createPortal(
        (kind === 'header' || kind === 'footer') && (
          <div
            className="story-bar-content ui-toolbar-folded"
            role="toolbar"
            aria-label={t(kind)}
            onMouseDown={event => event.preventDefault()}
          >
            <span>{text}</span>
            <MenuButton
              label={t('pageNumber')}
              button={
                <Button look="quiet" size="small">
                  <Hash />
                  {t('pageNumber')}
                </Button>
              }
            >
              <CommandItem command={commands['insert-page-number']} />
              <CommandItem command={commands['insert-page-of-pages']} />
              <CommandItem command={commands['insert-page-count']} />
            </MenuButton>
            <CommandWord command={commands['insert-image']} />
            <Button look="quiet" size="small" onClick={actions.editHeader(kind === 'header' ? 'footer' : 'header')}>
              {kind === 'header' ? <ArrowDown /> : <ArrowUp />}
              {t(kind === 'header' ? 'goToFooter' : 'goToHeader')}
            </Button>
            <Button look="quiet" size="small" onClick={() => leaveStory(editor.view)}>
              {t('done')}
            </Button>
          </div>
        ),
        editor.bar,
      )}
      <Announcement text={text} />
    </>
  )
}

/** Read out when the cursor enters, and not with every page that the text gains. */
function Announcement({ text }: { text: string }) {
  const [said, setSaid] = useState('')
  useEffect(() => {
    const timer = setTimeout(() => setSaid(text), 300)
    return () => clearTimeout(timer)
  }, [text])
  return (
    <span className="said" role="status">
      {said}
    </span>
  )
}
