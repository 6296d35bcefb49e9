// Help for every app: articles, lessons, news and the way to whoever runs the server. Each app brings its own content.

export type { HelpArticle, LessonStep, TrainingLesson, WhatsNewGroup } from './content'
export { FeedbackDialog } from './FeedbackDialog'
export { type ControlTarget, findTarget, type TargetStep } from './findTarget'
export { HelpPane } from './HelpPane'
export type { SupportContext } from './report'
export { SupportPane } from './SupportPane'
export { searchArticles } from './search'
export { TrainingPane } from './TrainingPane'
export { WhatsNewPane } from './WhatsNewPane'
