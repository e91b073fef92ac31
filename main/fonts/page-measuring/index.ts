export { MEASURED_PX, loadFaces, measureTexts, type TextToMeasure } from './measure-texts'
