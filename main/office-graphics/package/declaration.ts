/** Every part begins with it; the line end behind it is the writer's choice. */
export const XML_DECLARATION = '<?xml version="1.0" encoding="UTF-8" standalone="yes"?>'
