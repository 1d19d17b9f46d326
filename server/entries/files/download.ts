import serveFiles from '@fastify/static'
import type { FastifyError, FastifyInstance, FastifyReply, FastifyRequest } from 'fastify'
import { secondsPerDay } from '../../core/time/time.ts'
import { html, sendPage } from '../../core/requests/pages.ts'
import { objectSchema, stringSchema } from '../../core/requests/schemas.ts'
import { textsForRequest } from '../../core/texts.ts'
import { openArchive } from './archives.ts'
import { credentialsSchema, requireFile, type FileCredentials } from './fileAccess.ts'
import { filesDir } from './storedFile.ts'

interface FileQuery extends FileCredentials {
  /** File name for the download. */
  title?: string
  /** Show the file in the browser instead of saving it. */
  noDownload?: string
}

/**
 * Content security policy for files that a browser could run as a page. In this sandbox they can't act for the user.
 */
const sandboxPolicy = "sandbox; default-src 'none'; img-src 'self' data:; style-src 'unsafe-inline'"

/** Whether browsers have a built-in viewer for a type of file. These viewers don't work in a sandbox. */
const hasViewer = (mimeType: string) => /^(image\/(?!svg)|video\/|audio\/|application\/pdf$)/.test(mimeType)

const showsInBrowser = (mimeType: string) => hasViewer(mimeType) || ['image/svg+xml', 'text/plain'].includes(mimeType)

/** Returns a `content-disposition` header, with the file name encoded according to RFC 6266. */
export const contentDisposition = (title: string) =>
  `attachment; filename*=UTF-8''${encodeURIComponent(title.toWellFormed()).replace(/['()*]/g, sign => `%${sign.charCodeAt(0).toString(16)}`)}`

/** Sends errors as a page, since most files open in a window of their own. */
function sendErrorPage(error: FastifyError, request: FastifyRequest, reply: FastifyReply) {
  if (error.statusCode !== 404 || !request.headers.accept?.includes('text/html')) return reply.send(error)
  const texts = textsForRequest(request)
  return sendPage(reply, texts, texts.t(error.message, 'attachments'), html``, 404)
}

/** Routes to download uploaded files, one by one or as a ZIP archive. */
export function downloadRoutes(app: FastifyInstance) {
  app.register(serveFiles, { serve: false })

  app.get<{ Params: { name: string }; Querystring: FileQuery }>(
    '/uploads/f/:name',
    {
      config: { isPublic: true },
      compress: false,
      errorHandler: sendErrorPage,
      schema: {
        querystring: objectSchema<FileQuery>(
          {},
          { ...credentialsSchema, title: stringSchema(1000), noDownload: stringSchema(10) },
        ),
      },
    },
    (request, reply) => {
      const { query, params } = request
      const { mimeType, title } = requireFile(request, params.name, query)
      const isShown = showsInBrowser(mimeType) && (query.noDownload !== undefined || query.title === undefined)
      if (!isShown) reply.header('content-disposition', contentDisposition(query.title || title))
      if (hasViewer(mimeType)) reply.removeHeader('content-security-policy')
      else reply.header('content-security-policy', sandboxPolicy)
      reply.header('cache-control', `private, max-age=${secondsPerDay}`)
      // All videos end in .mp4, but some browsers rely on the content type alone.
      const ownType = ['video/webm', 'video/ogg'].includes(mimeType) && params.name.endsWith('.mp4')
      if (ownType) reply.type(mimeType)
      return reply.sendFile(params.name, filesDir(app.settings.dataDir), { cacheControl: false, contentType: !ownType })
    },
  )

  // Browsers open this URL in a new window, without any headers. So the ID of the request is the credential.
  app.get<{ Params: { requestID: string } }>(
    '/uploads/zip/:requestID.zip',
    { config: { isPublic: true }, compress: false, errorHandler: sendErrorPage },
    async ({ params }, reply) => {
      const archive = await openArchive(app, reply, params.requestID)
      return reply.type('application/zip').header('content-disposition', contentDisposition('files.zip')).send(archive)
    },
  )
}
