// Help for every app: articles, lessons, news and the way to whoever runs the server. Each app brings its own content.

export { FeedbackDialog } from './FeedbackDialog'
export { HelpGroup } from './HelpGroup'
export { HelpPane } from './HelpPane'
export { SupportPane } from './SupportPane'
export { TrainingPane } from './TrainingPane'
export { WhatsNewPane } from './WhatsNewPane'
