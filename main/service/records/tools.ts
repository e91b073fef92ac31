/** A web page as the assistant reads it. A refusal is worded for the assistant, not for the user. */
export type ToolScrapeResult = { ok: true; text: string; truncated: boolean } | { ok: false; error: string }
