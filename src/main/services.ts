// The host's services, in the order in which they register their channels.
import { contextMenuService } from './contextMenu'
import { fontService } from './fonts'
import { hangingService } from './hanging'
import type { Service } from './host'
import { localServerService } from './localServer'
import { openingService } from './opening'
import { proofingService } from './proofing'
import { recentFilesService } from './recentFiles'
import { savingService } from './saving'
import { sessionService } from './session'
import { showService } from './show'
import { systemService } from './system'
import { updateService } from './updates'
import { videoService } from './video'
import { webService } from './web'

/**
 * savingService and sessionService take the host, hang their handlers on its door and keep their
 * state in closures, so a second call would start with its own empty state. Saving uses the list
 * of recent files through imported functions that load it when needed, not through its place here.
 */
export const SERVICES: readonly Service[] = [
  sessionService,
  localServerService,
  savingService,
  recentFilesService,
  openingService,
  webService,
  systemService,
  showService,
  videoService,
  contextMenuService,
  proofingService,
  fontService,
  updateService,
  hangingService,
]
