// What stands for separators and fillings until a text is finished. No text holds these characters.

export const DECIMAL = '\uFDD0'
export const GROUP = '\uFDD1'
/** The next character fills the room that the cell has left. */
export const FILL = '\uFDD2'
