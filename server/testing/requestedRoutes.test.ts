import { readdirSync, readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { openHotel } from './fixture.ts'

const app = new URL('../../app/', import.meta.url)
/** Finds the paths of requests in the source code. Those that begin with a slash are pages of the app. */
const request = /\b(?:ajax\(|path:)\s*'([^'/?][^'?]*\/[^'?]*)/g

test('there is a route for every request of the app, including its charts', async () => {
  const files = (readdirSync(app, { recursive: true }) as string[]).filter(file => /(?<!\.test)\.(ts|vue)$/.test(file))
  const requestedPaths = files.flatMap(file =>
    [...readFileSync(new URL(file, app), 'utf8').matchAll(request)].map(([, path]) => path!),
  )
  expect(requestedPaths).toContain('tmStatistic/repairsByPriority')
  const { app: server } = await openHotel()
  // For uploads, the app names only the beginning of the path, without "/getTicket".
  const hasRoute = (path: string) =>
    [path, `${path}/getTicket`].some(url => ['GET', 'POST'].some(method => server.hasRoute({ method, url: `/${url}` })))
  expect(requestedPaths.filter(path => !hasRoute(path))).toEqual([])
})
