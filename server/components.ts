import type { FastifyInstance } from 'fastify'
import { join } from 'node:path'
import sharp from 'sharp'
import { isPicture, pictureAge } from './core/pictures.ts'
import { Refusal } from './core/refusal.ts'
import { record, text } from './core/schemas.ts'

/** Larger pictures than this are asked for by nobody's screen. */
const longestSide = 2000

const pixels = { type: 'string', pattern: '^[0-9]{1,5}$' }

interface Fit {
  file: string
  width?: string
  height?: string
  /** Fills the whole size and cuts off what stands over; otherwise the whole picture is shown. */
  cut?: string
  /** Also enlarges. */
  zoom?: string
  v?: string
}

export function components(app: FastifyInstance) {
  app.get<{ Querystring: Fit }>(
    '/components/default/ressourceServer/fitImage.php',
    {
      config: { isPublic: true },
      schema: { querystring: record({ file: text(500) }, { width: pixels, height: pixels }) },
    },
    async ({ query }, reply) => {
      if (!isPicture(query.file)) throw new Refusal(404, 'There is no such picture')
      const width = Number(query.width ?? 0)
      const height = Number(query.height ?? 0)
      const shrink = Math.min(1, longestSide / Math.max(width, height, 1))

      const picture = sharp(join(app.settings.dataDir, query.file), { limitInputPixels: 100_000_000 })
      const { format } = await picture.metadata().catch(() => {
        throw new Refusal(404, 'There is no such picture')
      })
      const fitted = await picture
        .autoOrient()
        .resize({
          // A side that is not given still has an end, for very long pictures.
          width: Math.ceil(width * shrink) || longestSide,
          height: Math.ceil(height * shrink) || longestSide,
          fit: query.cut && width && height ? 'cover' : 'inside',
          withoutEnlargement: !query.zoom || !(width || height),
        })
        .toFormat(format === 'jpeg' ? 'jpeg' : 'png')
        .toBuffer()
      return reply
        .type(format === 'jpeg' ? 'image/jpeg' : 'image/png')
        .header('cache-control', `public, max-age=${pictureAge}`)
        .send(fitted)
    },
  )
}
