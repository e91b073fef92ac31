import { DOCS } from '../main/hosts/docs/channels'
import { link, publish } from '../runtime/bridge'
import { editorOperations, openDroppedFiles } from './operations'

publish('desktopApi', editorOperations(link, DOCS))
openDroppedFiles(window, link)
