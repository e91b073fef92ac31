import { DOCS } from '../main/hosts/docs/channels'
import { FILE_TEMPLATES } from '../main/service/editors/channels'
import { link, publish } from '../runtime/bridge'
import { operationsOf } from '../runtime/channel-table'
import { editorOperations, openDroppedFiles } from './operations'

publish('desktopApi', { ...editorOperations(link, DOCS), ...operationsOf(link, FILE_TEMPLATES) })
openDroppedFiles(window, link)
