import { MARKDOWN } from '../main/hosts/markdown/channels'
import { link, publish } from '../runtime/bridge'
import { editorOperations, openDroppedFiles } from './operations'

publish('markdownApi', editorOperations(link, MARKDOWN))
openDroppedFiles(window, link)
