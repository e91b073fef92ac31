import { SHEETS } from '../main/hosts/sheets/channels'
import { link, publish } from '../runtime/bridge'
import { editorOperations, openDroppedFiles } from './operations'

publish('sheetsApi', editorOperations(link, SHEETS))
openDroppedFiles(window, link)
