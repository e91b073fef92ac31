/*
 * Starts the presentation editor's page, and renders the audience's view in place of the editor
 * when the address has `mode=audience`.
 */
import type { SlidesApi } from '../../bridge'
import { startEditorPage } from '../editor'
import { AudiencePage } from './show/AudiencePage'
import { SlidesPage } from './view/SlidesPage'

declare global {
  var slidesApi: SlidesApi
}

const isAudience = new URLSearchParams(location.search).get('mode') === 'audience'

void startEditorPage(slidesApi, () => (isAudience ? <AudiencePage api={slidesApi} /> : <SlidesPage api={slidesApi} />))
