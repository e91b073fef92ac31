export { EditFonts } from './edit-fonts'
