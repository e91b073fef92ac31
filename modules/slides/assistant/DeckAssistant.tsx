// The assistant's panel beside a deck.

import { fileNameOf } from '../../../common'
import { useStrings } from '../../../page/strings'
import { AssistantSide } from '../../assistant'
import { SLIDES_STRINGS } from '../strings'
import type { SlidesDesk } from '../desk/desk'
import { StyleMenu } from './StyleMenu'
import { toldPlace } from './told-place'
import { useAssistantDocument } from './tools'

export function DeckAssistant({ desk, onClose }: { desk: SlidesDesk; onClose: () => void }) {
  const t = useStrings(SLIDES_STRINGS)
  const slides = useAssistantDocument(desk, t)
  const { api, work } = desk
  // The entries of `slides` are spread in last, so one with the same key would replace what is set
  // here.
  const document = {
    name: fileNameOf(work.state.path ?? ''),
    // A function, so that the place is worked out when it is asked for, not when the panel is
    // rendered.
    tellPlace: () => toldPlace(desk),
    choices: (ask: (question: string) => void) => <StyleMenu desk={desk} ask={ask} />,
    ...slides,
  }
  return <AssistantSide api={api} document={document} onClose={onClose} />
}
