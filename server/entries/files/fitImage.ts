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

/** Caches a picture while it is being rendered. Only small ones stay in the cache. */
function cachePicture(key: string, rendering: Promise<RenderedPicture>) {
  cache.set(key, rendering)
  if (cache.size > maxCached) cache.delete(cache.keys().next().value!)
  const evict = () => cache.delete(key)
  rendering.then(({ data }) => {
    if (data.length > maxCachedBytes) evict()
  }, evict)
  return rendering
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

/** How to render a picture. */
interface Rendering {
  /** In pixels; 0 if this side isn't limited. */
  width: number
  height: number
  isCropped: boolean
  isEnlarged: boolean
}

/** Returns the size in which to render a picture, and whether to crop or enlarge it. */
function renderingFor(query: FitQuery, allowedSizes: number[] | undefined): Rendering {
  const requestedWidth = Number(query.width ?? 0)
  const requestedHeight = Number(query.height ?? 0)
  const shrink = Math.min(1, maxSide / Math.max(requestedWidth, requestedHeight, 1))
  const sideFor = (requestedSide: number) => {
    const side = Math.ceil(requestedSide * shrink)
    return allowedSizes?.find(size => size >= side) ?? side
  }
  const width = sideFor(requestedWidth)
  const height = sideFor(requestedHeight)
  return {
    width,
    height,
    isCropped: Boolean(query.cut && width && height),
    isEnlarged: Boolean(query.zoom && (width || height)),
  }
}

/** Renders a picture, unless it is in the cache. Pictures with different queue keys are rendered in turn. */
function renderPicture(path: string, cacheKey: string, rendering: Rendering, queueKey?: string) {
  const { width, height, isCropped, isEnlarged } = rendering
  const render = (picture: Sharp, { format }: Metadata) => {
    requireConnectedClient()
    const fitted = picture.autoOrient().resize({
      // Limit a side that isn't given, too, since a picture can be very long.
      width: width || maxSide,
      height: height || maxSide,
      fit: isCropped ? 'cover' : 'inside',
      withoutEnlargement: !isEnlarged,
    })
    // As PNG, a screenshot would be ten times as large.
    const encoded = fitted.toFormat(format === 'jpeg' ? 'jpeg' : 'webp')
    // Another request may have started to render it while this one was queued.
    return cache.get(cacheKey) ?? cachePicture(cacheKey, encoded.toBuffer({ resolveWithObject: true }))
  }
  return cache.get(cacheKey) ?? processImage(path, render, queueKey)
}

/** Route for pictures in the size in which the app shows them. */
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
      const rendering = renderingFor(query, sizes)
      const { width, height, isCropped, isEnlarged } = rendering
      const { mtimeMs } = await stat(path).catch(() => {
        throw new HttpError(404, 'This no longer exists.')
      })
      const cacheKey = [path, mtimeMs, width, height, isCropped, isEnlarged].join()
      // Portraits are requested without a session, so they are queued by IP address. The small ones in lists don't wait
      // for large ones.
      const isSmallPortrait = sizes && (Math.max(width, height) || maxSide) <= 200
      const queueKey = isSmallPortrait ? `small ${request.ip}` : undefined
      const { data, info } = await renderPicture(path, cacheKey, rendering, queueKey)
      return reply.type(`image/${info.format}`).header('cache-control', age).send(data)
    },
  )
}

/**
 * Finds the requested picture. Logos and portraits are public. Pictures of entries are available to those who may read
 * the entry. `age` is the `cache-control` header, and `sizes` are the allowed ones if they are limited.
 */
function findPicture(request: FastifyRequest, query: FitQuery): { path: string; age: string; sizes?: number[] } {
  const { dataDir } = request.server.settings
  const file = query.file.replace(/^\//, '')
  if (isPicture(file)) return { path: join(dataDir, file), age: `public, max-age=${pictureAge}`, sizes: publicSizes }
  if (!file.startsWith(fileFolder)) throw new HttpError(404, 'This no longer exists.')
  const name = file.slice(fileFolder.length)
  const { role } = requireFile(request, name, query)
  // Only render uploaded pictures, not other files: an SVG can be written so that rendering it takes minutes.
  if (role === 'attachement') throw new HttpError(404, 'This no longer exists.')
  return { path: join(filesDir(dataDir), name), age: `private, max-age=${secondsPerDay}` }
}
