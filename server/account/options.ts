import type { Answer } from '../../api/common.ts'
import type { FastifyInstance } from 'fastify'
import { changeOptions, readOptions } from '../core/accounts/userOptions.ts'
import { sessionOf } from '../core/org/access.ts'
import { objectSchema, stringSchema } from '../core/requests/schemas.ts'

const lists = ['externalLinkClickAllowedList', 'iframeEmbedAllowedUrl'] as const

/** Maximum number of URLs in each list. Beyond that, the oldest ones are dropped. */
const maxEntries = 200

export function userOptionRoutes(app: FastifyInstance) {
  app.post(
    '/user/saveUserOption',
    {
      config: { staysOpen: true },
      schema: {
        body: objectSchema<{ key: (typeof lists)[number]; value: string; valueType: 'array' }>({
          key: { enum: lists },
          value: stringSchema(2000, 1),
          valueType: { enum: ['array'] },
        }),
      },
    },
    (request): Answer => {
      const { userID } = sessionOf(request)
      const { key, value } = request.body
      const urls = readOptions(app.db, userID)[key] ?? []
      const otherUrls = urls.filter(url => url !== value)
      changeOptions(app.db, userID, { [key]: [...otherUrls, value].slice(-maxEntries) })
      return { success: true }
    },
  )
}
