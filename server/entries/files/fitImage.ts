import type { FastifyInstance, FastifyRequest } from 'fastify'
import { stat } from 'node:fs/promises'
import { join } from 'node:path'
import type { Metadata, OutputInfo, Sharp } from 'sharp'
import { portraitSizes } from '../../../api/house/directory.ts'
import { requireAsker } from '../../core/aside/turns.ts'
import { drawPicture, isPicture, pictureAge } from '../../core/pictures.ts'
import { fewAnswers } from '../../core/requests/takeTurns.ts'
import { Refusal } from '../../core/refusal.ts'
import { record, single, text, unused } from '../../core/requests/schemas.ts'
import { day } from '../../core/time/time.ts'
import { fileFolder } from './attachments.ts'
import { fileProof, provenFile, type FileProof } from './fileAccess.ts'
import { filesDir } from './storedFile.ts'

/** Larger pictures than this are asked for by nobody's screen. */
const longestSide = 2000

/** Anybody may ask for portraits and logos, and whoever wants them in every size must not keep the server busy. */
const publicSizes = [0, ...portraitSizes, 1000, longestSide]

/** They are held in memory until they have left. */
const turn = fewAnswers(20)

type Drawn = { data: Buffer; info: OutputInfo }

/** What was drawn last, for all who ask for the same. */
const kept = new Map<string, Promise<Drawn>>()
const mostKept = 2000
const largestKept = 50_000

function keep(name: string, drawn: Promise<Drawn>) {
  kept.set(name, drawn)
  if (kept.size > mostKept) kept.delete(kept.keys().next().value!)
  const forget = () => kept.delete(name)
  drawn.then(({ data }) => data.length > largestKept && forget(), forget)
  return drawn
}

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
  app.get(
    '/components/default/ressourceServer/fitImage.php',
    {
      config: { isPublic: true },
      schema: {
        querystring: record<Fit>(
          { file: text(500) },
          { width: pixels, height: pixels, cut: single, zoom: single, v: unused, ...fileProof },
        ),
      },
    },
    async (request, reply) => {
      const { query } = request
      const { path, age, sizes } = findPicture(request, query)
      if (request.session) await turn(reply, request.session.userID)
      const asked = [Number(query.width ?? 0), Number(query.height ?? 0)]
      const shrink = Math.min(1, longestSide / Math.max(...asked, 1))
      const [width, height] = asked.map(side => {
        const wanted = Math.ceil(side * shrink)
        return sizes?.find(size => size >= wanted) ?? wanted
      }) as [number, number]
      const cut = Boolean(query.cut && width && height)
      const zoom = Boolean(query.zoom && (width || height))

      const { mtimeMs } = await stat(path).catch(() => {
        throw new Refusal(404, 'This no longer exists.')
      })
      const name = [path, mtimeMs, width, height, cut, zoom].join()
      // Nothing tells who asks for a portrait. The small ones of all lists don't wait for large ones.
      const isSmall = sizes && (Math.max(width, height) || longestSide) <= 200
      const draw = (picture: Sharp, { format }: Metadata) => {
        requireAsker()
        const fitted = picture.autoOrient().resize({
          // A side that is not given still has an end, for very long pictures.
          width: width || longestSide,
          height: height || longestSide,
          fit: cut ? 'cover' : 'inside',
          withoutEnlargement: !zoom,
        })
        // A screenshot would be ten times as large as PNG.
        const written = fitted.toFormat(format === 'jpeg' ? 'jpeg' : 'webp')
        return kept.get(name) ?? keep(name, written.toBuffer({ resolveWithObject: true }))
      }
      const drawn = kept.get(name) ?? drawPicture(path, draw, isSmall ? `small ${request.ip}` : undefined)
      const { data, info } = await drawn
      return reply.type(`image/${info.format}`).header('cache-control', age).send(data)
    },
  )
}

/** Logos and portraits are there for everybody, pictures of entries for those who may read the entry. */
function findPicture(request: FastifyRequest, query: Fit): { path: string; age: string; sizes?: number[] } {
  const { dataDir } = request.server.settings
  const file = query.file.replace(/^\//, '')
  if (isPicture(file)) return { path: join(dataDir, file), age: `public, max-age=${pictureAge}`, sizes: publicSizes }
  if (!file.startsWith(fileFolder)) throw new Refusal(404, 'This no longer exists.')
  const name = file.slice(fileFolder.length)
  // A drawing can be written so that it takes minutes.
  if (provenFile(request, name, query).role === 'attachement') throw new Refusal(404, 'This no longer exists.')
  return { path: join(filesDir(dataDir), name), age: `private, max-age=${day}` }
}
