import { link, publish } from '../runtime/bridge'
import { markdownOperations, openDroppedFiles } from './operations'

publish('markdownApi', markdownOperations(link))
openDroppedFiles(window, link)
