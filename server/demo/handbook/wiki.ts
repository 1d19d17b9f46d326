import type { Database } from '../../core/data/database.ts'
import { processImage } from '../../core/pictures.ts'
import type { Wiki, WikiResponse } from '../../posts/handbook/import/wiki.ts'
import { pictures } from '../pictures.ts'

interface DemoPage {
  id: string
  tag: 'service' | 'safety'
  /** The page is only for hotels of this brand. */
  brand?: 'Seaside'
  title: string
  html: string
  /** How the page changes after its first import: its new text. Without `html`, it only loses its tag. */
  later?: { html?: string }
}

const url = 'https://wiki.brightquay.example/pages'

const demoPages: DemoPage[] = [
  {
    id: '101',
    tag: 'service',
    title: 'How we answer the phone',
    html: `<p>Pick up before the third ring, and smile: people hear it.</p>
<ol><li>“Good morning, Brightquay, this is …”</li><li>Listen to the end before you look anything up.</li><li>Say what you will do, and by when.</li></ol>
<p>Whoever has to wait for longer than a minute is called back. See also <a href="102">what a complaint is worth</a>.</p>`,
    later: {
      html: `<p>Pick up before the third ring, and smile: people hear it.</p>
<ol><li>“Good morning, Brightquay, this is …”</li><li>Listen to the end before you look anything up.</li><li>Say what you will do, and by when.</li><li>Thank them for calling.</li></ol>
<p>Whoever has to wait for longer than half a minute is called back. See also <a href="102">what a complaint is worth</a>.</p>`,
    },
  },
  {
    id: '102',
    tag: 'service',
    title: 'What a complaint is worth',
    html: `<p>Nine of ten unhappy guests say nothing and don’t come back. The tenth does us a favour.</p>
<table><tbody><tr><th>What is wrong</th><th>What you may give at once</th></tr><tr><td>A long wait</td><td>A drink</td></tr><tr><td>Noise at night</td><td>Another room, breakfast</td></tr><tr><td>A room that isn’t clean</td><td>Another room, one night</td></tr></tbody></table>`,
  },
  {
    id: '103',
    tag: 'service',
    title: 'Summer menu 2024',
    html: '<p>Cold soups, and fish from the market. The drinks stand on the last page.</p>',
    later: {},
  },
  {
    id: '104',
    tag: 'service',
    brand: 'Seaside',
    title: 'Towels and sand',
    html: `<p>Guests who come from the beach get a fresh towel at the door, and leave the sand in the shower beside it.</p>
<p><img src="/files/pool.jpg" alt="The pool with its shower"></p>`,
  },
  {
    id: '201',
    tag: 'safety',
    title: 'Lifting without hurting yourself',
    html: '<ul><li>Go down on your knees, not over.</li><li>Hold the load close.</li><li>More than 15 kg: ask somebody.</li></ul>',
  },
]

/** Simulates the wiki of the company. Its pages change after they were imported, so that the demo can show updates. */
export const simulateWiki = (db: Database): Wiki => ({
  url,
  async read(address) {
    const { pathname, searchParams } = new URL(address)
    const pictureName = /^\/files\/(.+)$/.exec(decodeURI(pathname))?.[1]
    if (pictureName) {
      return processImage(Buffer.from(pictures[pictureName] ?? ''), picture => picture.jpeg().toBuffer())
    }
    const pages = findPages(db, searchParams.get('tag'), searchParams.get('brand'))
    return Buffer.from(JSON.stringify({ pages } satisfies WikiResponse))
  },
})

/** Returns the pages with this tag, for all brands or for this one. */
function findPages(db: Database, tag: string | null, brand: string | null): WikiResponse['pages'] {
  const results: WikiResponse['pages'] = []
  for (const page of demoPages) {
    const hasBrand = !brand || !page.brand || page.brand.toLowerCase() === brand.toLowerCase()
    if (page.tag !== tag?.toLowerCase() || !hasBrand) continue
    const html = currentTextOf(db, page)
    if (html) results.push({ id: page.id, title: page.title, html, url: `${url}/${page.id}` })
  }
  return results
}

/** Returns the text of a page. Undefined if the page has lost its tag since its first import. */
function currentTextOf(db: Database, { id, html, later }: DemoPage): string | undefined {
  const isImported = later && db.get('SELECT 1 FROM wikiPages WHERE pageID = ?', id)
  return isImported ? later.html : html
}
