import type { FastifyInstance } from 'fastify'
import { everyMinute } from '../core/time/everyMinute.ts'
import { activityStreamRoutes } from './activities.ts'
import { announcements } from './announcements/index.ts'
import { commentRoutes } from './comments/comments.ts'
import { editLockRoutes } from './editing/editLocks.ts'
import { resolveEnded } from './notifications/resolveEnded.ts'
import { attachmentEditRoutes } from './files/attachmentRoutes.ts'
import { downloadRoutes } from './files/download.ts'
import { fitImage } from './files/fitImage.ts'
import { placeholderRoutes } from './files/placeholder.ts'
import { proxyRoutes } from './files/proxy.ts'
import { formUploadRoutes } from './files/uploads.ts'
import { metaRoutes } from './meta.ts'
import { notificationRoutes } from './notifications/notificationRoutes.ts'
import { cleanUpNotifications } from './notifications/cleanUp.ts'
import { pdfSettingRoutes } from './pdfSettings.ts'
import { reactionRoutes } from './comments/reactions.ts'
import { templates } from './templates/index.ts'
import { tipRoutes } from './tipps.ts'
import { treeReadRoutes } from './trees/trees.ts'
import { watchList } from './watchList.ts'

const routes = [
  activityStreamRoutes,
  announcements,
  attachmentEditRoutes,
  commentRoutes,
  downloadRoutes,
  editLockRoutes,
  fitImage,
  metaRoutes,
  notificationRoutes,
  cleanUpNotifications,
  pdfSettingRoutes,
  placeholderRoutes,
  proxyRoutes,
  reactionRoutes,
  templates,
  tipRoutes,
  treeReadRoutes,
  formUploadRoutes,
  watchList,
]

/** Registers the routes and the scheduled job that entries of all kinds share. */
export function entries(app: FastifyInstance) {
  for (const route of routes) app.register(route)
  everyMinute(app, 'Resolving ended notifications', () => resolveEnded(app.db))
}
