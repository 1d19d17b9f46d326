import type { FastifyInstance } from 'fastify'
import { everyMinute } from '../core/time/everyMinute.ts'
import { activities } from './activities.ts'
import { announcements } from './announcements/index.ts'
import { comments } from './comments/comments.ts'
import { editLocks } from './editing/editLocks.ts'
import { resolveEnded } from './notifications/resolveEnded.ts'
import { attachements } from './files/attachmentRoutes.ts'
import { download } from './files/download.ts'
import { fitImage } from './files/fitImage.ts'
import { placeholder } from './files/placeholder.ts'
import { proxy } from './files/proxy.ts'
import { uploads } from './files/uploads.ts'
import { meta } from './meta.ts'
import { notifications } from './notifications/notifications.ts'
import { cleanUpNotifications } from './notifications/cleanUp.ts'
import { pdfSettings } from './pdfSettings.ts'
import { reactions } from './comments/reactions.ts'
import { templates } from './templates/index.ts'
import { tipps } from './tipps.ts'
import { trees } from './trees/trees.ts'
import { watchList } from './watchList.ts'

const routes = [
  activities,
  announcements,
  attachements,
  comments,
  download,
  editLocks,
  fitImage,
  meta,
  notifications,
  cleanUpNotifications,
  pdfSettings,
  placeholder,
  proxy,
  reactions,
  templates,
  tipps,
  trees,
  uploads,
  watchList,
]

/** Registers the routes and the scheduled job that entries of all kinds share. */
export function entries(app: FastifyInstance) {
  for (const route of routes) app.register(route)
  everyMinute(app, 'Resolving ended notifications', () => resolveEnded(app.db))
}
