// What everything on the page works with while a document is open.

import type { DocsApi } from '../../../bridge'
import type { CommandParts, DocsCommands } from './commands'

export interface DocsDesk extends CommandParts {
  api: DocsApi
  commands: DocsCommands
}
