import type { FastifyInstance, FastifyRequest } from 'fastify'
import { join } from 'node:path'
import { createQueue } from '../../core/aside/queue.ts'
import { isPicture, openPicture, pictureAge } from '../../core/paper/pictures.ts'
import { Refusal } from '../../core/requests/refusal.ts'
import { record, text } from '../../core/requests/schemas.ts'
import { day } from '../../core/time/time.ts'
import { fileFolder } from './attachments.ts'
import { fileProof, provenFile, type FileProof } from './fileAccess.ts'
import { filesDir } from './storedFile.ts'

/** Large ones take half a second each. The other threads are for reading files, and for whoever signs in. */
const drawing = createQueue({ atOnce: 2, waiting: Infinity })

/** Larger pictures than this are asked for by nobody's screen. */
const longestSide = 2000

const pixels = { type: 'string', pattern: '^[0-9]{1,5}$' }

interface Fit extends FileProof {
  file: string
  width?: string
  height?: string
  /** Fills the whole size and cuts off what stands over; otherwise the whole picture is shown. */
  cut?: string
  /** Also enlarges. */
  zoom?: string
  v?: string
}

export function fitImage(app: FastifyInstance) {
  app.get<{ Querystring: Fit }>(
    '/components/default/ressourceServer/fitImage.php',
    {
      config: { isPublic: true },
      schema: { querystring: record({ file: text(500) }, { width: pixels, height: pixels, ...fileProof }) },
    },
    async (request, reply) => {
      const { query } = request
      const { path, age } = findPicture(request, query)
      const width = Number(query.width ?? 0)
      const height = Number(query.height ?? 0)
      const shrink = Math.min(1, longestSide / Math.max(width, height, 1))

      const picture = openPicture(path)
      const { format } = await picture.metadata().catch(() => {
        throw new Refusal(404, 'This is no longer there.')
      })
      const fitted = picture
        .autoOrient()
        .resize({
          // A side that is not given still has an end, for very long pictures.
          width: Math.ceil(width * shrink) || longestSide,
          height: Math.ceil(height * shrink) || longestSide,
          fit: query.cut && width && height ? 'cover' : 'inside',
          withoutEnlargement: !query.zoom || !(width || height),
        })
        .toFormat(format === 'jpeg' ? 'jpeg' : 'png')
      return reply
        .type(format === 'jpeg' ? 'image/jpeg' : 'image/png')
        .header('cache-control', age)
        .send(await drawing.run(false, () => fitted.toBuffer()))
    },
  )
}

/** Logos and portraits are there for everybody, pictures of entries for those who may read the entry. */
function findPicture(request: FastifyRequest, query: Fit): { path: string; age: string } {
  const { dataDir } = request.server.settings
  const file = query.file.replace(/^\//, '')
  if (isPicture(file)) return { path: join(dataDir, file), age: `public, max-age=${pictureAge}` }
  if (!file.startsWith(fileFolder)) throw new Refusal(404, 'This is no longer there.')
  const name = file.slice(fileFolder.length)
  provenFile(request, name, query)
  return { path: join(filesDir(dataDir), name), age: `private, max-age=${day}` }
}
