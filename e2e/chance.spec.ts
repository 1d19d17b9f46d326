import type { Page } from '@playwright/test'
import { randomInt } from 'node:crypto'
import { DatabaseSync } from 'node:sqlite'
import { join } from 'node:path'
import { expect, test } from './test.ts'

/** The same numbers again and again, for whoever looks for what a printed seed has found. */
function numbersFrom(seed: number) {
  let state = seed
  return (count: number) => {
    state = (Math.imul(state, 1_103_515_245) + 12_345) & 0x7fffffff
    return Math.floor((state / 0x80000000) * count)
  }
}

interface Kind {
  address: string
  /** What the label of its text says. */
  text: string
  /** All words of all entries of its kind, hidden ones aside. */
  words: string
}

const kinds: Record<string, Kind> = {
  news: {
    address:
      "SELECT '/news/edit/' || ID FROM posts WHERE kind = 'news' AND isTemplate = 0 AND createrID = 2 ORDER BY ID",
    text: 'Text',
    words: "SELECT title || text FROM posts WHERE kind = 'news' AND isTemplate = 0",
  },
  article: {
    address: "SELECT '/handbooks/edit/' || ID FROM articles WHERE isTemplate = 0 AND createrID = 2 ORDER BY ID",
    text: 'Text',
    words: `SELECT articleVersions.title || text FROM articles
      JOIN articleVersions ON articleVersions.ID = coalesce(pendingID, currentID) WHERE isTemplate = 0`,
  },
  task: {
    address: `SELECT '/tasks/edit/' || taskID || '/' || dayID FROM taskDays JOIN tasks ON tasks.ID = taskID
      WHERE type = 'TASK' AND repeatType = 'noRepeat' AND isDone = 0 AND isTemplate = 0 AND createrID = 2 ORDER BY taskID`,
    text: 'Anything else to know?',
    words: `SELECT title || text FROM taskDays JOIN taskVersions ON taskVersions.ID = taskDays.versionID
      JOIN tasks ON tasks.ID = taskID WHERE isTemplate = 0`,
  },
}

const runs = Number(process.env.CHANCE_RUNS ?? 1)
const firstSeed = Number(process.env.CHANCE_SEED ?? randomInt(1_000_000))

for (const [name, { address, text, words }] of Object.entries(kinds)) {
  test(`two people write into the same entry, whatever comes in between: ${name}`, async ({
    page,
    browser,
    baseURL,
    hotel,
    signIn,
  }) => {
    test.setTimeout(60_000 + runs * 90_000)
    hotel.sql('DELETE FROM templates WHERE isDraft = 1')
    const other = await (await browser.newContext({ baseURL })).newPage()
    for (const at of [page, other]) at.setDefaultTimeout(30_000)
    await signIn('manager')
    await signIn('admin', other)
    const all = <Row>(sql: string) => {
      const database = new DatabaseSync(join(hotel.folder, 'hotel.sqlite'), { readOnly: true })
      const rows = database
        .prepare(sql)
        .all()
        .map(row => Object.values(row)[0]) as Row[]
      database.close()
      return rows
    }
    const place = `/#!${all<string>(address)[0]!}`

    for (let seed = firstSeed; seed < firstSeed + runs; seed++) {
      const draw = numbersFrom(seed)
      const log: string[] = [`CHANCE_SEED=${seed}`]
      const written: string[] = []
      const body = (at: Page) => at.getByRole('textbox', { name: text, exact: true })
      const button = (at: Page, label: string) => at.getByRole('button', { name: label, exact: true })

      async function open(at: Page) {
        if ((await body(at).count()) || log.length > 100) return
        await at.goto('/img/logo.svg')
        await at.goto(place)
        await goOn(at)
      }
      async function goOn(at: Page) {
        const [warning, again] = [button(at, 'Edit anyway'), button(at, 'Go on')]
        const folded = at.locator('details:not([open]) > summary', { hasText: 'What and where' })
        await body(at).or(warning).or(folded).first().waitFor()
        if (await warning.count()) await warning.click()
        if (await again.count()) await again.click()
        await body(at).or(folded).first().waitFor()
        if (await folded.count()) await folded.click()
        await body(at).waitFor()
      }
      const steps: Record<string, (at: Page) => Promise<unknown>> = {
        async write(at) {
          const word = `word${seed}x${written.length}`
          await body(at).click()
          await at.keyboard.press('Control+End')
          await at.keyboard.press('Enter')
          await at.keyboard.type(word)
          written.push(word)
          await at.waitForFunction(one => JSON.stringify(localStorage).includes(one), word)
        },
        async reload(at) {
          await at.reload()
          await goOn(at)
        },
        async draft(at) {
          await button(at, 'Back').click()
          const keep = button(at, 'Save draft')
          await expect(async () => {
            if (await keep.count()) await keep.click()
            expect(await body(at).count()).toBe(0)
          }).toPass()
          const login = at === page ? 'manager' : 'admin'
          const isHers = `createrID = (SELECT ID FROM users WHERE login = '${login}')`
          if (!all(`SELECT ID FROM templates WHERE isDraft = 1 AND ${isHers}`).length) return
          await at.goto('/#!/drafts')
          await at.getByRole('banner').getByText('Drafts', { exact: true }).waitFor()
          await at.getByRole('main').getByRole('link').first().click()
          await goOn(at)
        },
        async save(at) {
          if (draw(3) === 0) {
            // The server has it, and nobody hears so.
            await at.route(/(change\/\d+|tasks2\/edit)$/, async route => (await route.fetch(), await route.abort()), {
              times: 1,
            })
          }
          const question = at.getByRole('region', { name: /has changed this, too|on another device/ })
          const same = at.getByRole('dialog', { name: 'Nothing has changed' })
          for (let attempt = 0; attempt < 5 && (await body(at).count()); attempt++) {
            await button(at, 'Save').click()
            await expect(async () => {
              if (await same.count()) await same.getByRole('button', { name: 'Save' }).click()
              expect((await question.count()) || !(await body(at).count())).toBeTruthy()
            }).toPass()
            for (const both of await question.getByRole('button', { name: 'Keep both' }).all()) await both.click()
          }
          await expect(body(at)).toHaveCount(0)
        },
      }
      try {
        for (let count = 0; count < 8; count++) {
          const [who, at] = draw(2) ? (['admin', other] as const) : (['manager', page] as const)
          await open(at)
          const step = ['write', 'write', 'reload', 'draft', 'save'][draw(5)]!
          log.push(`${who} ${step}`)
          await steps[step]!(at)
        }
        for (const at of [page, other]) if (await body(at).count()) await steps.save!(at)
        const said = all<string>(words)
        for (const word of written) {
          expect(said.filter(one => one.includes(word)).length, `${word} after ${log.join(', ')}`).toBe(1)
        }
        expect(all('SELECT ID FROM templates WHERE isDraft = 1'), `drafts after ${log.join(', ')}`).toEqual([])
      } catch (failure) {
        console.log(log.join(', '))
        throw failure
      }
    }
  })
}
