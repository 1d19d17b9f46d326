import serveFiles from '@fastify/static'
import type { FastifyError, FastifyInstance, FastifyReply, FastifyRequest } from 'fastify'
import { day } from '../../core/time/time.ts'
import { html, sendPage } from '../../core/requests/pages.ts'
import { record, text } from '../../core/requests/schemas.ts'
import { textsForRequest } from '../../core/texts.ts'
import { openArchive } from './archives.ts'
import { fileProof, provenFile, type FileProof } from './fileAccess.ts'
import { filesDir } from './storedFile.ts'

interface FileQuery extends FileProof {
  /** The name under which it is saved. */
  title?: string
  /** Show it in the browser. */
  noDownload?: string
}

/** Whatever could run as a page acts in nobody's name. */
const harmless = "sandbox; default-src 'none'; img-src 'self' data:; style-src 'unsafe-inline'"

/** Browsers show these with viewers of their own, which do not work in a sandbox. */
const hasViewer = (mimeType: string) => /^(image\/(?!svg)|video\/|audio\/|application\/pdf$)/.test(mimeType)

const showsInBrowser = (mimeType: string) => hasViewer(mimeType) || ['image/svg+xml', 'text/plain'].includes(mimeType)

/** As RFC 6266 writes names with other than plain letters. */
export const savedAs = (title: string) =>
  `attachment; filename*=UTF-8''${encodeURIComponent(title.toWellFormed()).replace(/['()*]/g, sign => `%${sign.charCodeAt(0).toString(16)}`)}`

/** Most files open in a window of their own: what is wrong has to be told there, in words. */
function tellInWindow(error: FastifyError, request: FastifyRequest, reply: FastifyReply) {
  if (error.statusCode !== 404 || !request.headers.accept?.includes('text/html')) return reply.send(error)
  const texts = textsForRequest(request)
  return sendPage(reply, texts, texts.t(error.message, 'attachments'), html``, 404)
}

/** Uploaded files, and archives of several. */
export function download(app: FastifyInstance) {
  app.register(serveFiles, { serve: false })

  app.get<{ Params: { name: string }; Querystring: FileQuery }>(
    '/uploads/f/:name',
    {
      config: { isPublic: true },
      compress: false,
      errorHandler: tellInWindow,
      schema: { querystring: record<FileQuery>({}, { ...fileProof, title: text(1000), noDownload: text(10) }) },
    },
    (request, reply) => {
      const { query, params } = request
      const { mimeType, title } = provenFile(request, params.name, query)
      const isShown = showsInBrowser(mimeType) && (query.noDownload !== undefined || query.title === undefined)
      if (!isShown) reply.header('content-disposition', savedAs(query.title || title))
      if (hasViewer(mimeType)) reply.removeHeader('content-security-policy')
      else reply.header('content-security-policy', harmless)
      reply.header('cache-control', `private, max-age=${day}`)
      // All videos are called mp4, and some browsers go by the type alone.
      const ownType = ['video/webm', 'video/ogg'].includes(mimeType) && params.name.endsWith('.mp4')
      if (ownType) reply.type(mimeType)
      return reply.sendFile(params.name, filesDir(app.settings.dataDir), { cacheControl: false, contentType: !ownType })
    },
  )

  // Opened in a new window without any headers, so the request's id is the key.
  app.get<{ Params: { requestID: string } }>(
    '/uploads/zip/:requestID.zip',
    { config: { isPublic: true }, compress: false, errorHandler: tellInWindow },
    async ({ params }, reply) => {
      const archive = await openArchive(app, reply, params.requestID)
      return reply.type('application/zip').header('content-disposition', savedAs('files.zip')).send(archive)
    },
  )
}
