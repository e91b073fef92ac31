/*
 * Starts the editor page with MarkdownPage as its content, handing it the API found among the
 * globals.
 */
import type { MarkdownApi } from '../../bridge'
import { startEditorPage } from '../editor'
import './markdown.css'
import './text.css'
import { MarkdownPage } from './view/MarkdownPage'

declare global {
  // Only var makes TypeScript see the name on globalThis as well.
  var markdownApi: MarkdownApi
}

void startEditorPage(markdownApi, () => <MarkdownPage api={markdownApi} />)
