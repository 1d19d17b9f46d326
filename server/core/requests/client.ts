import serveFiles from '@fastify/static'
import type { FastifyInstance, FastifyReply } from 'fastify'
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { publicBaseUrl } from './address.ts'
import { html, sendPage } from './pages.ts'
import { isPicture, pictureAge } from '../pictures.ts'
import { defaultLanguage } from '../../../api/texts/catalogIDs.ts'
import { textsOf } from '../texts.ts'

const publicRoute = { config: { isPublic: true } } as const

interface Code {
  code: string
}

type File = { Params: { '*': string } }

/** Sends a page in English: only the administrator sees it, while setting up the server. */
const sendBuildHint = (reply: FastifyReply) =>
  sendPage(
    reply,
    textsOf(defaultLanguage),
    'The app is not built yet',
    html`
      <p>
        Run
        <code>npm run build</code>
        , then load this page again.
      </p>
    `,
    503,
  )

/** Serves the built app, and the pictures on its pages. */
export function clientRoutes(app: FastifyInstance) {
  const { clientDir, dataDir, tagHost } = app.settings
  app.register(serveFiles, { serve: false, preCompressed: true })

  for (const path of ['/', '/index.html']) {
    app.get(path, publicRoute, (_request, reply) => {
      const isBuilt = existsSync(join(clientDir, 'index.html'))
      return isBuilt ? reply.sendFile('index.html', clientDir, { cacheControl: false }) : sendBuildHint(reply)
    })
  }
  // The URL on a tag leads to the tag's page, whether a phone's camera or a tag reader opens it.
  const tagPage = ({ params }: { params: Code }) => `#!/mobileTag/brisq/code/${encodeURIComponent(params.code)}`
  app.get<{ Params: Code }>('/tag/:code', publicRoute, (request, reply) => reply.redirect(`/${tagPage(request)}`))
  if (tagHost) {
    app.get<{ Params: Code }>('/:code', { ...publicRoute, constraints: { host: tagHost } }, (request, reply) =>
      reply.redirect(publicBaseUrl(app) + tagPage(request)),
    )
  }
  // Links in notifications lead to the page of the app that opens the entry.
  app.get<{ Params: { actionID: string } }>('/fwd/:actionID(^\\d+$)', publicRoute, ({ params }, reply) =>
    reply.redirect(`/#!/fwd/${params.actionID}`),
  )
  // Browsers can cache these files for a year, since their names contain a hash of the content.
  app.get<File>('/static/*', publicRoute, ({ params }, reply) => {
    // Only documents need this header. With each small file it would slow down the first load.
    if (/\.(js|css|json)$/.test(params['*'])) reply.removeHeader('content-security-policy')
    return reply.sendFile(`static/${params['*']}`, clientDir, { maxAge: '365d', immutable: true })
  })
  // Browsers may cache the app's few own pictures, since pages use them several times.
  app.get<File>('/img/*', publicRoute, ({ params }, reply) =>
    reply.sendFile(`img/${params['*']}`, clientDir, { maxAge: '1d' }),
  )
  app.get<File>('/*', publicRoute, ({ params }, reply) => reply.sendFile(params['*'], clientDir, { maxAge: 0 }))

  // A hotel's custom style sheet, which the operator puts into the data folder. The app's page links to it.
  app.get<{ Params: { name: string } }>('/css/custom/mobile.:name(^[\\w.-]+$)', publicRoute, ({ params }, reply) =>
    reply.type('text/css; charset=utf-8').sendFile(`mobile.${params.name}`, join(dataDir, 'css', 'custom'), {
      maxAge: 0,
      contentType: false,
    }),
  )

  app.get<File>('/images/*', publicRoute, ({ params }, reply) => {
    const picture = `images/${params['*']}`
    return isPicture(picture) ? reply.sendFile(picture, dataDir, { maxAge: pictureAge * 1000 }) : reply.callNotFound()
  })
}
