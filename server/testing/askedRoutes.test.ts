import { readdirSync, readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { openHotel } from './fixture.ts'

const app = new URL('../../app/', import.meta.url)
/** Those that begin with a slash lead to screens. */
const request = /\b(?:ajax\(|path:)\s*'([^'/?][^'?]*\/[^'?]*)/g

test('there is a route for whatever the app asks, its charts included', async () => {
  const files = (readdirSync(app, { recursive: true }) as string[]).filter(file => /(?<!\.test)\.(ts|vue)$/.test(file))
  const asked = files.flatMap(file =>
    [...readFileSync(new URL(file, app), 'utf8').matchAll(request)].map(([, path]) => path!),
  )
  expect(asked).toContain('tmStatistic/repairsByPriority')
  const { app: server } = await openHotel()
  // Files are named by what the paths of their uploads begin with.
  const hasRoute = (path: string) =>
    [path, `${path}/getTicket`].some(url => ['GET', 'POST'].some(method => server.hasRoute({ method, url: `/${url}` })))
  expect(asked.filter(path => !hasRoute(path))).toEqual([])
})
