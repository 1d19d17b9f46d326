import type { FastifyInstance, FastifyRequest } from 'fastify'
import { stat } from 'node:fs/promises'
import { join } from 'node:path'
import type { Metadata, OutputInfo, Sharp } from 'sharp'
import { portraitSizes } from '../../../api/org/directory.ts'
import { requireConnectedClient } from '../../core/concurrency/fairQueue.ts'
import { processImage, isPicture, pictureAge } from '../../core/pictures.ts'
import { createResponseLimit } from '../../core/requests/limitRequests.ts'
import { HttpError } from '../../core/httpError.ts'
import { objectSchema, scalarSchema, stringSchema, unused } from '../../core/requests/schemas.ts'
import { secondsPerDay } from '../../core/time/time.ts'
import { fileFolder } from './attachments.ts'
import { credentialsSchema, requireFile, type FileCredentials } from './fileAccess.ts'
import { filesDir } from './storedFile.ts'

/** Maximum width and height in pixels. No screen needs more. */
const maxSide = 2000

/**
 * The sizes in which portraits and logos are rendered, in pixels. These pictures are public, and requesting every
 * possible size could overload the server.
 */
const publicSizes = [0, ...portraitSizes, 1000, maxSide]

/** Limits the pictures that a user loads at the same time, since they are held in memory until they are sent. */
const responseSlot = createResponseLimit(20)

type RenderedPicture = { data: Buffer; info: OutputInfo }

/** Cache of the last rendered pictures. */
const cache = new Map<string, Promise<RenderedPicture>>()
const maxCached = 2000
const maxCachedBytes = 50_000

function cachePicture(name: string, rendered: Promise<RenderedPicture>) {
  cache.set(name, rendered)
  if (cache.size > maxCached) cache.delete(cache.keys().next().value!)
  const evict = () => cache.delete(name)
  rendered.then(({ data }) => data.length > maxCachedBytes && evict(), evict)
  return rendered
}

const pixels = { type: 'string', pattern: '^[0-9]{1,5}$' }

interface FitQuery extends FileCredentials {
  file: string
  width?: string
  height?: string
  /** Whether to fill the whole size and crop what exceeds it. Otherwise the whole picture is shown. */
  cut?: string
  /** Whether to enlarge small pictures, too. */
  zoom?: string
  v?: string
}

export function fitImage(app: FastifyInstance) {
  app.get(
    '/components/default/ressourceServer/fitImage.php',
    {
      config: { isPublic: true },
      schema: {
        querystring: objectSchema<FitQuery>(
          { file: stringSchema(500) },
          { width: pixels, height: pixels, cut: scalarSchema, zoom: scalarSchema, v: unused, ...credentialsSchema },
        ),
      },
    },
    async (request, reply) => {
      const { query } = request
      const { path, age, sizes } = findPicture(request, query)
      if (request.session) await responseSlot(reply, request.session.userID)
      const requestedSize = [Number(query.width ?? 0), Number(query.height ?? 0)]
      const shrink = Math.min(1, maxSide / Math.max(...requestedSize, 1))
      const [width, height] = requestedSize.map(side => {
        const scaled = Math.ceil(side * shrink)
        return sizes?.find(size => size >= scaled) ?? scaled
      }) as [number, number]
      const cut = Boolean(query.cut && width && height)
      const zoom = Boolean(query.zoom && (width || height))

      const { mtimeMs } = await stat(path).catch(() => {
        throw new HttpError(404, 'This no longer exists.')
      })
      const name = [path, mtimeMs, width, height, cut, zoom].join()
      // Portraits are requested without a session, so they are queued by IP address. The small ones in lists don't wait
      // for large ones.
      const isSmall = sizes && (Math.max(width, height) || maxSide) <= 200
      const render = (picture: Sharp, { format }: Metadata) => {
        requireConnectedClient()
        const fitted = picture.autoOrient().resize({
          // Limit a side that isn't given, too, since a picture can be very long.
          width: width || maxSide,
          height: height || maxSide,
          fit: cut ? 'cover' : 'inside',
          withoutEnlargement: !zoom,
        })
        // As PNG, a screenshot would be ten times as large.
        const encoded = fitted.toFormat(format === 'jpeg' ? 'jpeg' : 'webp')
        return cache.get(name) ?? cachePicture(name, encoded.toBuffer({ resolveWithObject: true }))
      }
      const rendered = cache.get(name) ?? processImage(path, render, isSmall ? `small ${request.ip}` : undefined)
      const { data, info } = await rendered
      return reply.type(`image/${info.format}`).header('cache-control', age).send(data)
    },
  )
}

/**
 * Finds the requested picture. Logos and portraits are public. Pictures of entries are available to those who may read
 * the entry.
 */
function findPicture(request: FastifyRequest, query: FitQuery): { path: string; age: string; sizes?: number[] } {
  const { dataDir } = request.server.settings
  const file = query.file.replace(/^\//, '')
  if (isPicture(file)) return { path: join(dataDir, file), age: `public, max-age=${pictureAge}`, sizes: publicSizes }
  if (!file.startsWith(fileFolder)) throw new HttpError(404, 'This no longer exists.')
  const name = file.slice(fileFolder.length)
  // Only render uploaded pictures, not other files: an SVG can be written so that rendering it takes minutes.
  if (requireFile(request, name, query).role === 'attachement') throw new HttpError(404, 'This no longer exists.')
  return { path: join(filesDir(dataDir), name), age: `private, max-age=${secondsPerDay}` }
}
