/** The width of the canvas on which a model designs slides, in pixels; its height follows from the deck. */
export const SPEC_CANVAS_W = 1280
