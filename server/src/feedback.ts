// Feedback: messages to whoever runs the server, checked before they are kept.

import { FEEDBACK_KINDS, type FeedbackItem, type FeedbackKind } from '../../src/common/sync/records'
import type { FeedbackRow } from './db'
import { HttpError } from './httpError'
import type { NewFeedback } from './store'

/**
 * A screenshot of the largest size takes 2,796,204 characters as base64, which stays below this.
 */
export const MAX_FEEDBACK_BYTES = 3_145_728
export const FEEDBACK_PER_HOUR = 20
const MAX_SCREENSHOT_BYTES = 2_097_152
const LONGEST_TEXT = 5000
const LONGEST_TOPIC = 100
const LONGEST_DIAGNOSTICS = 20_000
const SCREENSHOT = /^data:(image\/(?:png|jpeg));base64,([A-Za-z0-9+/=]*)$/

/** Text that was given and is not empty, cut to its limit. */
export const optionalText = (value: unknown, limit: number): string | null =>
  value === undefined || value === null || value === '' ? null : String(value).slice(0, limit)

/**
 * Picture and type are both set or both null. Something given that is not a PNG or JPEG data URL
 * is refused, not dropped.
 */
function readScreenshot(value: unknown): Pick<NewFeedback, 'screenshot' | 'screenshotType'> {
  if (value === undefined || value === null || value === '') return { screenshot: null, screenshotType: null }
  const parts = typeof value === 'string' && SCREENSHOT.exec(value)
  if (!parts) throw new HttpError(400, 'bad_screenshot')
  // The limit holds for the decoded bytes, so it is checked after this. The copy has a buffer of
  // its own, not a view into one that Node may share.
  const screenshot = new Uint8Array(Buffer.from(parts[2], 'base64'))
  if (screenshot.length > MAX_SCREENSHOT_BYTES) throw new HttpError(400, 'too_large')
  return { screenshot, screenshotType: parts[1] }
}

/**
 * A text that is too long is refused, whereas topic and diagnostics are cut to their limits.
 */
export function readFeedback(body: Record<string, unknown>): NewFeedback {
  const kind = String(body.kind ?? '')
  const text = String(body.text ?? '').trim()
  // The text is trimmed by now, so one of blanks alone counts as missing.
  if (!FEEDBACK_KINDS.includes(kind as FeedbackKind) || !text) throw new HttpError(400, 'bad_feedback')
  if (text.length > LONGEST_TEXT) throw new HttpError(400, 'too_long')
  return {
    kind,
    text,
    topic: optionalText(body.topic, LONGEST_TOPIC),
    diagnostics: optionalText(body.diagnostics, LONGEST_DIAGNOSTICS),
    ...readScreenshot(body.screenshot),
  }
}

/**
 * Tells only whether there is a screenshot; its bytes are not part of the answer.
 */
export const feedbackJson = (row: FeedbackRow): FeedbackItem => ({
  id: row.id,
  kind: row.kind as FeedbackKind,
  topic: row.topic,
  text: row.text,
  createdAt: row.created_at,
  reply: row.reply,
  repliedAt: row.replied_at,
  screenshot: row.has_screenshot === 1,
})
