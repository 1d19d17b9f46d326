import serveFiles from '@fastify/static'
import type { FastifyInstance } from 'fastify'
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { publicAddress } from './address.ts'
import { html, sendPage } from './pages.ts'
import { isPicture, pictureAge } from '../pictures.ts'
import { defaultLanguage } from '../../../api/texts/catalogIDs.ts'
import { textsOf } from '../texts.ts'

const anybody = { config: { isPublic: true } } as const

interface Code {
  code: string
}

type File = { Params: { '*': string } }

/** The built client, and the pictures that its pages show. */
export function client(app: FastifyInstance) {
  const { clientDir, dataDir, tagHost } = app.settings
  app.register(serveFiles, { serve: false, preCompressed: true })

  for (const path of ['/', '/index.html']) {
    app.get(path, anybody, (_request, reply) =>
      existsSync(join(clientDir, 'index.html'))
        ? reply.sendFile('index.html', clientDir, { cacheControl: false })
        : sendPage(
            reply,
            // Only whoever sets the server up comes here.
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
          ),
    )
  }
  // What stands on a tag leads to its page, whatever opens it: the camera of any phone, or its reader.
  const toTag = ({ params }: { params: Code }) => `#!/mobileTag/brisq/code/${encodeURIComponent(params.code)}`
  app.get<{ Params: Code }>('/tag/:code', anybody, (request, reply) => reply.redirect(`/${toTag(request)}`))
  if (tagHost) {
    app.get<{ Params: Code }>('/:code', { ...anybody, constraints: { host: tagHost } }, (request, reply) =>
      reply.redirect(publicAddress(app) + toTag(request)),
    )
  }
  // Links to what a notification is about.
  app.get<{ Params: { actionID: string } }>('/fwd/:actionID(^\\d+$)', anybody, ({ params }, reply) =>
    reply.redirect(`/#!/fwd/${params.actionID}`),
  )
  // The build names these files after their content.
  app.get<File>('/static/*', anybody, ({ params }, reply) => {
    // Only what opens as a page heeds it. Before each small file it would be in the way of the first load.
    if (/\.(js|css|json)$/.test(params['*'])) reply.removeHeader('content-security-policy')
    return reply.sendFile(`static/${params['*']}`, clientDir, { maxAge: '365d', immutable: true })
  })
  // The few pictures of the app itself come several times on one page.
  app.get<File>('/img/*', anybody, ({ params }, reply) =>
    reply.sendFile(`img/${params['*']}`, clientDir, { maxAge: '1d' }),
  )
  app.get<File>('/*', anybody, ({ params }, reply) => reply.sendFile(params['*'], clientDir, { maxAge: 0 }))

  // A quorl's own style sheet, which its operator puts into the data folder. A link in the page fetches it.
  app.get<{ Params: { name: string } }>('/css/custom/mobile.:name(^[\\w.-]+$)', anybody, ({ params }, reply) =>
    reply.type('text/css; charset=utf-8').sendFile(`mobile.${params.name}`, join(dataDir, 'css', 'custom'), {
      maxAge: 0,
      contentType: false,
    }),
  )

  app.get<File>('/images/*', anybody, ({ params }, reply) => {
    const picture = `images/${params['*']}`
    return isPicture(picture) ? reply.sendFile(picture, dataDir, { maxAge: pictureAge * 1000 }) : reply.callNotFound()
  })
}
