// The forms of what an app tells about itself. All texts are Arabic, and each has its entry in the interface table.

import type { ControlTarget } from './findTarget'

export interface HelpArticle {
  id: string
  topic: string
  /** The topic's English, where its Arabic word has another meaning in the interface table. */
  topicEn?: string
  title: string
  /** Paragraphs. Names of tabs and buttons stand between « and ». */
  body: readonly string[]
  keys?: readonly (readonly [action: string, keys: string])[]
  /** What people call it who look for it: searched, never shown. */
  words?: string
  /** The control that "Show me where" rings. */
  show?: { tab: string; button: string; otherwise?: string }
}

export interface LessonStep {
  text: string
  tab?: string
  target: ControlTarget
}

export interface TrainingLesson {
  id: string // stored when it is finished
  title: string
  minutes: number
  steps: readonly LessonStep[]
}

export interface WhatsNewGroup {
  title: string
  items: readonly string[]
}
