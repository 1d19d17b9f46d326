// Two users edit the same entry. In random order they type, add people, save, reload, go offline or sign out. Nothing
// that they enter may get lost, and saving may ask a question only about a real edit conflict.
//
// So the test has to know which conflicts must come up. For each user, it tracks what they have changed in their form
// (`ownChanges`), and what the other user has saved since this form was opened (`otherChanges`). When the user saves,
// whatever is in both sets was changed by both:
//
// | Changed by both | Expected                                                                      |
// | --------------- | ----------------------------------------------------------------------------- |
// | value           | The app must ask which one to keep. The test selects one of them at random.   |
// | text            | The texts are merged. If both wrote in the same place, the app may ask.       |
// | people          | Merged without a question: the test never lets both change the same person.   |
// | nothing         | No question.                                                                  |
//
// Example: the administrator opens the form. Then the manager saves a new title, so `otherChanges` of the administrator
// has "value". If the administrator has also changed the title, saving must ask; with a changed text only, it must not.
//
// A failed run prints its seed and its steps. `LATE_SEED=… npm run trials chance` repeats it.
import type { Page } from '@playwright/test'
import { DatabaseSync } from 'node:sqlite'
import { join } from 'node:path'
import { kinds } from './concurrentEditsKinds.ts'
import { expect, trialSeed, test } from './test.ts'

test.use({ viewport: { width: 1280, height: 800 } })

/** Returns a generator of pseudo-random numbers. A failed run can be repeated with the seed that it printed. */
function createRandom(seed: number) {
  let state = seed
  return (count: number) => {
    state = (Math.imul(state, 1_103_515_245) + 12_345) & 0x7fffffff
    return Math.floor((state / 0x80000000) * count)
  }
}

const pollOptions = { intervals: [50], timeout: 30_000 }
const names = ['Housekeeping', 'Kitchen', 'Restaurant and bar', 'Technical service']
/** Only `npm run trials` takes the time for long runs. */
const isLong = Boolean(process.env.TRIALS)

const button = (at: Page, label: string) => at.getByRole('button', { name: label, exact: true })

/**
 * The part of an entry that a user changes. `value` is a single field, such as the title: `valueField` of the entry's
 * kind.
 */
type Topic = 'text' | 'people' | 'value'

/** One of the two users who edit the entry. */
interface Writer {
  login: string
  at: Page
  /** The topics that this user has changed in the form, and not saved yet. */
  ownChanges: Set<Topic>
  /** The topics that the other user has saved since this form was opened. */
  otherChanges: Set<Topic>
}

for (const [name, kind] of Object.entries(kinds)) {
  test(`two users edit the same entry, with random interruptions: ${name}`, async ({
    page,
    browser,
    baseURL,
    hotel,
    signIn,
  }) => {
    test.setTimeout(150_000)
    hotel.sql(`DELETE FROM templates WHERE isDraft = 1; ${kind.setupSql ?? ''}`)
    const queryColumn = <Row>(sql: string) => {
      const database = new DatabaseSync(join(hotel.folder, 'hotel.sqlite'), { readOnly: true })
      const rows = database.prepare(sql).all()
      database.close()
      return rows.map(row => Object.values(row)[0]) as Row[]
    }
    const address = `/#!${queryColumn<string>(kind.addressSql)[0]!}`
    const writer = async (login: string, at: Page): Promise<Writer> => {
      at.setDefaultTimeout(30_000)
      await signIn(login, '/', at)
      // Closes the warning that the other user is editing, whenever it comes up.
      await at.addLocatorHandler(button(at, 'Edit anyway'), warning => warning.click())
      return { login, at, ownChanges: new Set(), otherChanges: new Set() }
    }
    const writers = [
      await writer('manager', page),
      await writer('admin', await (await browser.newContext({ baseURL })).newPage()),
    ]

    const body = (at: Page) => at.getByRole('textbox', { name: kind.text!, exact: true })
    /** A field that every form shows as soon as it is ready. */
    const form = (at: Page) => at.getByRole('combobox', { name: kind.people, exact: true })

    async function open({ at, ownChanges, otherChanges }: Writer) {
      if (await form(at).count()) {
        if (ownChanges.size || !kind.openDialog) return
        // An unchanged form may reload by itself at any time, so open a new one.
        await button(at, 'Close').click()
      }
      otherChanges.clear()
      await at.goto(address)
      await kind.openDialog?.(at)
      await continueDraft(at)
    }
    async function continueDraft(at: Page) {
      await expect(form(at)).toBeVisible()
      const continueButton = button(at, 'Continue')
      if (await continueButton.count()) await continueButton.click()
      if (!kind.text) return
      const folded = at.locator('details:not([open]) > summary', { hasText: /What and where|, text,/ })
      await body(at).or(folded).first().waitFor()
      if (await folded.count()) await folded.click()
    }

    /** Opens the unfinished form again, from the list of drafts. */
    async function reopenDraft({ at, ownChanges }: Writer) {
      await expect(form(at)).toHaveCount(0)
      if (!ownChanges.size) return
      await at.goto('/#!/drafts')
      await at.getByRole('banner').getByText('Drafts', { exact: true }).waitFor()
      await at.getByRole('main').getByRole('link').first().click()
      await continueDraft(at)
    }

    let count = 0
    const random = createRandom(trialSeed)
    const log: string[] = [`LATE_SEED=${trialSeed}`]
    const typedWords: string[] = []
    /** Words in the paragraph where both users write: merging may duplicate it. */
    const sharedWords: string[] = []
    const unusedNames = [...names]
    const isSelected = new Map<string, boolean>()
    let value: string | undefined

    const steps = {
      async text({ at, ownChanges }: Writer) {
        const word = `word${trialSeed}x${typedWords.length}`
        await body(at).click()
        if (random(2)) {
          await at.keyboard.press('Control+Home')
          sharedWords.push(word)
        } else {
          await at.keyboard.press('Control+End')
          await at.keyboard.press('Enter')
        }
        await at.keyboard.type(`${word} `)
        typedWords.push(word)
        ownChanges.add('text')
      },
      // Each name is added or removed only once in a run, so the two users never undo each other's change.
      async people({ at, ownChanges }: Writer) {
        const [who] = unusedNames.splice(random(unusedNames.length), 1)
        if (!who) return
        const chosen = button(at, `Remove ${who}`)
        isSelected.set(who, !(await chosen.count()))
        if (isSelected.get(who)) {
          await form(at).fill(who)
          await at.getByRole('option', { name: who }).first().click()
        } else await chosen.click()
        await expect(chosen).toHaveCount(Number(isSelected.get(who)))
        ownChanges.add('people')
      },
      async value({ at, ownChanges }: Writer) {
        await kind.valueField(at).fill(kind.valueOf(++count))
        await at.keyboard.press('Tab')
        ownChanges.add('value')
      },
      async reload({ at }: Writer) {
        await at.reload()
        await continueDraft(at)
      },
      async draft(who: Writer) {
        const saveDraft = button(who.at, 'Save draft')
        await button(who.at, 'Back').click()
        await expect(async () => {
          if (await saveDraft.count()) await saveDraft.click()
          expect(await form(who.at).count()).toBe(0)
        }).toPass(pollOptions)
        await reopenDraft(who)
      },
      async offline(who: Writer) {
        const { at, ownChanges } = who
        if (!ownChanges.size) return
        await at.evaluate(() => {
          Object.defineProperty(navigator, 'onLine', { value: false, configurable: true })
          window.dispatchEvent(new Event('offline'))
        })
        await button(at, 'Save').click()
        await at.getByRole('dialog', { name: 'Saved on this device' }).getByRole('button').click()
        await at.evaluate(() => {
          Reflect.deleteProperty(navigator, 'onLine')
          window.dispatchEvent(new Event('online'))
        })
        await reopenDraft(who)
      },
      async signOut(who: Writer) {
        await who.at.goto('/img/logo.svg')
        await who.at.goto('/#!/logout')
        await who.at.getByRole('button', { name: 'Continue' }).waitFor()
        await signIn(who.login, '/', who.at)
        await reopenDraft(who)
      },
      async save(who: Writer) {
        const { at, ownChanges, otherChanges } = who
        if (random(3) === 0) {
          // The server saves the entry, but its response gets lost.
          const paths = /(change\/\d+|2\/edit|changeCategory)$/
          await at.route(paths, async route => (await route.fetch(), await route.abort()), { times: 1 })
        }
        const typed = await kind.valueField(at).inputValue()
        const conflicts = at.getByRole('region', { name: /also changed this|on another device/ }).getByRole('group')
        // Questions stay visible after they are answered, so leave those out.
        const questions = conflicts.filter({ hasNot: at.locator('[aria-pressed=true]') })
        const unchangedDialog = at.getByRole('dialog', { name: 'Nothing has changed' })
        const isSaved = async () =>
          !(await form(at).count()) || (kind.openDialog && (await button(at, 'Save').isDisabled()))
        const waitUntilSaved = (mayAsk: boolean) =>
          expect(async () => {
            if (await unchangedDialog.count()) await unchangedDialog.getByRole('button', { name: 'Save' }).click()
            expect((mayAsk && (await questions.count())) || (await isSaved())).toBeTruthy()
          }).toPass(pollOptions)

        const changedByBoth = [...ownChanges].filter(topic => otherChanges.has(topic))
        let wasAsked = false
        if (!(kind.openDialog && (await isSaved()))) {
          await button(at, 'Save').click()
          await waitUntilSaved(true)
        }
        if (await questions.count()) {
          while (await questions.count()) {
            const one = questions.first()
            const label = (await one.getAttribute('aria-label'))!
            const topic = { [kind.conflictName]: 'value', [kind.text ?? '']: 'text' }[label] ?? label
            expect(changedByBoth, 'only fields that both have changed are conflicts').toContain(topic)
            if (topic === 'text') await one.getByRole('button', { name: 'Keep both' }).click()
            else {
              wasAsked = true
              if (random(2)) ownChanges.delete('value')
              await one.getByRole('button', { name: ownChanges.has('value') ? 'Keep mine' : /^Use / }).click()
            }
          }
          // In a dialog, there is nothing to save if only the other user's values are left.
          if (ownChanges.size || !kind.openDialog) await button(at, 'Save').click()
          await waitUntilSaved(false)
        }
        expect(wasAsked, 'overwriting the value of the other user asks first').toBe(changedByBoth.includes('value'))
        if (ownChanges.has('value')) value = typed
        const [other] = writers.filter(one => one !== who)
        if (await form(other!.at).count()) ownChanges.forEach(topic => other!.otherChanges.add(topic))
        ownChanges.clear()
        otherChanges.clear()
      },
    }

    try {
      const allSteps = ['text', 'people', 'value', 'save', 'reload', 'draft', 'offline', 'signOut'] as const
      const possible = kind.openDialog ? allSteps.slice(1, 4) : allSteps.slice(0, isLong ? 8 : 6)
      for (let step = 0; step < (isLong ? 8 : 4); step++) {
        // The first step of both users is a change.
        const who = writers[step < 2 ? step : random(2)]!
        await open(who)
        const next = possible[random(step < 2 ? possible.indexOf('save') : possible.length)]!
        log.push(`${who.login} ${next}`)
        await steps[next](who)
      }
      for (const who of writers) {
        log.push(`${who.login} save`)
        if (await form(who.at).count()) await steps.save(who)
      }
      const texts = queryColumn<string>(kind.textsSql)
      const hasShared = (paragraph: string) => sharedWords.some(word => paragraph.includes(word))
      for (const word of typedWords) {
        const [entry, ...others] = texts.filter(one => one.includes(word))
        expect(others, `${word} in one entry`).toEqual([])
        const paragraphs = entry?.split(/<\/(?:p|li)>/).filter(one => one.includes(word)) ?? []
        expect(paragraphs.length, `${word} is there`).toBeGreaterThan(0)
        expect(paragraphs.filter(one => !hasShared(one)).length, `${word} is there once`).toBeLessThan(2)
      }
      expect(queryColumn('SELECT ID FROM templates WHERE isDraft = 1'), 'drafts').toEqual([])
      const [{ at }] = writers as [Writer]
      await open(writers[0]!)
      if (value) await expect(kind.valueField(at)).toHaveValue(value)
      for (const [who, isThere] of isSelected)
        await expect(button(at, `Remove ${who}`), who).toHaveCount(Number(isThere))
    } catch (failure) {
      console.log(log.join(', '))
      throw failure
    }
  })
}
