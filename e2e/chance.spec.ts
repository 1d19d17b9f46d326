import type { Page } from '@playwright/test'
import { DatabaseSync } from 'node:sqlite'
import { join } from 'node:path'
import { kinds } from './chanceKinds.ts'
import { expect, lateSeed, test } from './test.ts'

test.use({ viewport: { width: 1280, height: 800 } })

/** The same numbers again and again, for whoever looks for what a printed seed has found. */
function numbersFrom(seed: number) {
  let state = seed
  return (count: number) => {
    state = (Math.imul(state, 1_103_515_245) + 12_345) & 0x7fffffff
    return Math.floor((state / 0x80000000) * count)
  }
}

const patience = { intervals: [50], timeout: 30_000 }
const names = ['Housekeeping', 'Kitchen', 'Restaurant and bar', 'Technical service']
/** Among all other tests it stays short. */
const isLong = Boolean(process.env.TRIALS)

const button = (at: Page, label: string) => at.getByRole('button', { name: label, exact: true })

type Topic = 'text' | 'people' | 'value'

/** One of the two who write. */
interface Writer {
  login: string
  at: Page
  /** What she has changed in her form, and what the other has saved since she began. */
  own: Set<Topic>
  others: Set<Topic>
}

for (const [name, kind] of Object.entries(kinds)) {
  test(`two people change the same, whatever comes in between: ${name}`, async ({
    page,
    browser,
    baseURL,
    hotel,
    signIn,
  }) => {
    test.setTimeout(150_000)
    hotel.sql(`DELETE FROM templates WHERE isDraft = 1; ${kind.begin ?? ''}`)
    const all = <Row>(sql: string) => {
      const database = new DatabaseSync(join(hotel.folder, 'hotel.sqlite'), { readOnly: true })
      const rows = database.prepare(sql).all()
      database.close()
      return rows.map(row => Object.values(row)[0]) as Row[]
    }
    const place = `/#!${all<string>(kind.address)[0]!}`
    const writer = async (login: string, at: Page): Promise<Writer> => {
      at.setDefaultTimeout(30_000)
      await signIn(login, '/', at)
      // Whenever the server says that the other is at it.
      await at.addLocatorHandler(button(at, 'Edit anyway'), warning => warning.click())
      return { login, at, own: new Set(), others: new Set() }
    }
    const writers = [
      await writer('manager', page),
      await writer('admin', await (await browser.newContext({ baseURL })).newPage()),
    ]

    const body = (at: Page) => at.getByRole('textbox', { name: kind.text!, exact: true })
    /** What every form of the kind shows at once. */
    const form = (at: Page) => at.getByRole('combobox', { name: kind.people, exact: true })

    async function open({ at, own, others }: Writer) {
      if (await form(at).count()) {
        if (own.size || !kind.open) return
        // Untouched, it may begin anew by itself.
        await button(at, 'Close').click()
      }
      others.clear()
      await at.goto(place)
      await kind.open?.(at)
      await goOn(at)
    }
    async function goOn(at: Page) {
      await expect(form(at)).toBeVisible()
      const again = button(at, 'Go on')
      if (await again.count()) await again.click()
      if (!kind.text) return
      const folded = at.locator('details:not([open]) > summary', { hasText: /What and where|, text,/ })
      await body(at).or(folded).first().waitFor()
      if (await folded.count()) await folded.click()
    }

    /** Whoever has left a form in the middle finds it there. */
    async function comeBack({ at, own }: Writer) {
      await expect(form(at)).toHaveCount(0)
      if (!own.size) return
      await at.goto('/#!/drafts')
      await at.getByRole('banner').getByText('Drafts', { exact: true }).waitFor()
      await at.getByRole('main').getByRole('link').first().click()
      await goOn(at)
    }

    let count = 0
    const draw = numbersFrom(lateSeed)
    const log: string[] = [`LATE_SEED=${lateSeed}`]
    const written: string[] = []
    /** Those of a paragraph in which both write: it may stand there twice. */
    const shared: string[] = []
    const free = [...names]
    const isIn = new Map<string, boolean>()
    let value: string | undefined

    const steps = {
      async text({ at, own }: Writer) {
        const word = `word${lateSeed}x${written.length}`
        await body(at).click()
        if (draw(2)) {
          await at.keyboard.press('Control+Home')
          shared.push(word)
        } else {
          await at.keyboard.press('Control+End')
          await at.keyboard.press('Enter')
        }
        await at.keyboard.type(`${word} `)
        written.push(word)
        own.add('text')
      },
      // Nobody is added by one and taken off by the other: what both do, both see.
      async people({ at, own }: Writer) {
        const [who] = free.splice(draw(free.length), 1)
        if (!who) return
        const chosen = button(at, `Remove ${who}`)
        isIn.set(who, !(await chosen.count()))
        if (isIn.get(who)) {
          await form(at).fill(who)
          await at.getByRole('option', { name: who }).first().click()
        } else await chosen.click()
        await expect(chosen).toHaveCount(Number(isIn.get(who)))
        own.add('people')
      },
      async value({ at, own }: Writer) {
        await kind.value(at).fill(kind.valueOf(++count))
        await at.keyboard.press('Tab')
        own.add('value')
      },
      async reload({ at }: Writer) {
        await at.reload()
        await goOn(at)
      },
      async draft(who: Writer) {
        const keep = button(who.at, 'Save draft')
        await button(who.at, 'Back').click()
        await expect(async () => {
          if (await keep.count()) await keep.click()
          expect(await form(who.at).count()).toBe(0)
        }).toPass(patience)
        await comeBack(who)
      },
      async offline(who: Writer) {
        const { at, own } = who
        if (!own.size) return
        await at.evaluate(() => {
          Object.defineProperty(navigator, 'onLine', { value: false, configurable: true })
          window.dispatchEvent(new Event('offline'))
        })
        await button(at, 'Save').click()
        await at.getByRole('dialog', { name: 'Kept on this device' }).getByRole('button').click()
        await at.evaluate(() => {
          Reflect.deleteProperty(navigator, 'onLine')
          window.dispatchEvent(new Event('online'))
        })
        await comeBack(who)
      },
      async signOut(who: Writer) {
        await who.at.goto('/img/logo.svg')
        await who.at.goto('/#!/logout')
        await who.at.getByRole('button', { name: 'Continue' }).waitFor()
        await signIn(who.login, '/', who.at)
        await comeBack(who)
      },
      async save(who: Writer) {
        const { at, own, others } = who
        if (draw(3) === 0) {
          // The server has it, and nobody hears so.
          const paths = /(change\/\d+|2\/edit|changeCategory)$/
          await at.route(paths, async route => (await route.fetch(), await route.abort()), { times: 1 })
        }
        const typed = await kind.value(at).inputValue()
        const asked = at.getByRole('region', { name: /has changed this, too|on another device/ }).getByRole('group')
        // Once answered, they stay in sight.
        const questions = asked.filter({ hasNot: at.locator('[aria-pressed=true]') })
        const same = at.getByRole('dialog', { name: 'Nothing has changed' })
        const isSaved = async () => !(await form(at).count()) || (kind.open && (await button(at, 'Save').isDisabled()))
        const saved = (orAsked: boolean) =>
          expect(async () => {
            if (await same.count()) await same.getByRole('button', { name: 'Save' }).click()
            expect((orAsked && (await questions.count())) || (await isSaved())).toBeTruthy()
          }).toPass(patience)

        const changedByBoth = [...own].filter(topic => others.has(topic))
        let wasAsked = false
        if (!(kind.open && (await isSaved()))) {
          await button(at, 'Save').click()
          await saved(true)
        }
        if (await questions.count()) {
          while (await questions.count()) {
            const one = questions.first()
            const label = (await one.getAttribute('aria-label'))!
            const topic = { [kind.asked]: 'value', [kind.text ?? '']: 'text' }[label] ?? label
            expect(changedByBoth, 'nobody is asked where only one has changed something').toContain(topic)
            if (topic === 'text') await one.getByRole('button', { name: 'Keep both' }).click()
            else {
              wasAsked = true
              if (draw(2)) own.delete('value')
              await one.getByRole('button', { name: own.has('value') ? 'Keep mine' : /^Use / }).click()
            }
          }
          // What has become the other's alone needs no saving there.
          if (own.size || !kind.open) await button(at, 'Save').click()
          await saved(false)
        }
        expect(wasAsked, 'who goes over the value of the other is asked').toBe(changedByBoth.includes('value'))
        if (own.has('value')) value = typed
        const [other] = writers.filter(one => one !== who)
        if (await form(other!.at).count()) own.forEach(topic => other!.others.add(topic))
        own.clear()
        others.clear()
      },
    }

    try {
      const known = ['text', 'people', 'value', 'save', 'reload', 'draft', 'offline', 'signOut'] as const
      const possible = kind.open ? known.slice(1, 4) : known.slice(0, isLong ? 8 : 6)
      for (let step = 0; step < (isLong ? 8 : 4); step++) {
        // Both begin with a change.
        const who = writers[step < 2 ? step : draw(2)]!
        await open(who)
        const next = possible[draw(step < 2 ? possible.indexOf('save') : possible.length)]!
        log.push(`${who.login} ${next}`)
        await steps[next](who)
      }
      for (const who of writers) {
        log.push(`${who.login} save`)
        if (await form(who.at).count()) await steps.save(who)
      }
      const said = all<string>(kind.words)
      const hasShared = (paragraph: string) => shared.some(word => paragraph.includes(word))
      for (const word of written) {
        const [entry, ...others] = said.filter(one => one.includes(word))
        expect(others, `${word} in one entry`).toEqual([])
        const paragraphs = entry?.split(/<\/(?:p|li)>/).filter(one => one.includes(word)) ?? []
        expect(paragraphs.length, `${word} is there`).toBeGreaterThan(0)
        expect(paragraphs.filter(one => !hasShared(one)).length, `${word} stands there once`).toBeLessThan(2)
      }
      expect(all('SELECT ID FROM templates WHERE isDraft = 1'), 'drafts').toEqual([])
      const [{ at }] = writers as [Writer]
      await open(writers[0]!)
      if (value) await expect(kind.value(at)).toHaveValue(value)
      for (const [who, isThere] of isIn) await expect(button(at, `Remove ${who}`), who).toHaveCount(Number(isThere))
    } catch (failure) {
      console.log(log.join(', '))
      throw failure
    }
  })
}
