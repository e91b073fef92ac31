export { PlaybooksView } from './PlaybooksView'
