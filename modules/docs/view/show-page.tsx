/*
 * Hands the editor page a function that draws the docs page, and passes on its promised React
 * root.
 */
import type { Root } from 'react-dom/client'
import type { DocsApi } from '../../../bridge'
import { startEditorPage } from '../../editor'
import type { Engine } from '../engine/engine'
import { DocsPage } from './DocsPage'

export function showPage(api: DocsApi, engine: Engine): Promise<Root> {
  return startEditorPage(api, () => <DocsPage api={api} engine={engine} />)
}
