// Export to Video in the editor.
export { videoCommands } from './commands'
export { ExportVideoButton, VideoProgress } from './parts'
