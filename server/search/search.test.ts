/*
 * Runs searches against a whole hotel through the request `sphinxSearch.json`, so that indexing,
 * ranking, rights and excerpts are tested together. Each test opens its own hotel with
 * `openSearchHotel`, makes entries by requests or SQL, and mostly compares the headlines that come
 * back. `found` keeps the order of the results, so tests for which the order doesn't matter sort
 * both sides first. Changes are expected in the very next search, except in the last test: its
 * change is too large to be indexed at once.
 */
import type { SearchHit, SearchRequest } from '../../api/tasks/search.ts'
import { expect, test } from 'vitest'
import { secondsPerDay, unixNow } from '../core/time/time.ts'
import { ann, ben, cem, dora, openTaskHotel } from '../tasks/fixture.ts'

async function openSearchHotel() {
  const hotel = await openTaskHotel()
  const { app, call } = hotel
  // Room 214 is on floor 2, and Room 7 is directly below Seaview. A task in node 3 therefore also
  // belongs to node 2, which is how "floor urg" finds the tap and how renaming the floor reaches a
  // task in the room.
  app.db.run(`INSERT INTO treeNodes (ID, tree, quorlID, parentID, name, createTime) VALUES
    (1, 'locations', 1, NULL, 'Seaview', 1), (2, 'locations', 1, 1, 'Floor 2', 1), (3, 'locations', 1, 2, '214', 1),
    (4, 'locations', 1, 1, 'Room 7', 1)`)
  const search = async (who: number, request: string | Partial<SearchRequest>): Promise<SearchHit[]> => {
    const { results, error } = await call(
      who,
      'sphinxSearch.json',
      typeof request === 'string' ? { q: request } : request,
    )
    // Throwing keeps a refused search from looking like one without hits, and lets tests expect it
    // with `rejects`.
    if (!results) throw new Error(error)
    return results
  }
  return {
    ...hotel,
    search,
    found: async (...wish: Parameters<typeof search>) => (await search(...wish)).map(({ headline }) => headline),
    // Without a text, the title is also the body. `fields` come last, so they can replace the
    // defaults, such as the hotel or who may read the news.
    write: async (title: string, text = '', fields: object = {}, who: number = ann): Promise<number> =>
      (await call(who, 'news/create', { public: 2, title, text: `<p>${text || title}</p>`, quorlID: 1, ...fields }))
        .news.ID,
  }
}

test('finds entries by the words, numbers and names that users remember', async () => {
  const { app, call, create, write, found, search } = await openSearchHotel()
  app.db.run("UPDATE users SET name = 'Jürgen Müller', position = 'Porter, JU' WHERE ID = ?", dora)
  const pool = await write(
    'Pool closed',
    'The <b>Fußbodenheizung</b> is repaired until Friday. Late check out, wifi and minibar are free.',
  )
  const tap = await create('Tap drips', { basicData: { locationID: 3, tags: 'urgent' } })
  await create('Chair', { basicData: { locationID: 4 } })
  await create('Order 214 towels')
  await create('Order 7 pillows')
  await create('3楼游泳池周五前关闭')
  // "2146" begins like the room number and differs from the typed "2145" in one digit. The first
  // must not count as a mention of the room in the excerpt, and the second must not be corrected.
  const comment = { text: '<p>A new seal from Genève, No 2146</p>', contentType: 'text/html' }
  await call(ben, 'tasks2/comments/create', { ...comment, taskID: tap.taskID, dayID: tap.dayID })

  // The order of the expected titles counts. Some cases need the later attempts of `findEntries`.
  // "towles" has two letters exchanged, which is one error, as many as a word of six letters may
  // have. "poolclosed" is cut in two at each place from 3 to 7, and the cut at 4 gives "pool" and
  // "closed". "old red tap" finds nothing, because leaving out one word still leaves another that
  // no entry has. `#${pool}` also finds the tap, since a task and a piece of news can have the
  // same number.
  const cases: [typed: string, found: string[]][] = [
    ['muller', ['Jürgen Müller']],
    ['MUELLER jür', ['Jürgen Müller']],
    ['drip', ['Tap drips']],
    // Entries in the room come before those that only mention its number.
    ['214', ['Tap drips', 'Order 214 towels']],
    ['Room 214', ['Tap drips', 'Order 214 towels']],
    ['Chambre 214', ['Tap drips', 'Order 214 towels']],
    ['２１４号室', ['Tap drips', 'Order 214 towels']],
    ['room 7', ['Chair', 'Order 7 pillows']],
    ['floor urg', ['Tap drips']],
    // Two letters find the beginning of a word only in names: "AC" doesn't find "access".
    ['ju', ['Jürgen Müller']],
    ['ta', []],
    ['３楼泳池', ['3楼游泳池周五前关闭']],
    ['tap geneve seal', ['Tap drips']],
    ['heizung', ['Pool closed']],
    ['checkout', ['Pool closed']],
    ['mini bar', ['Pool closed']],
    [`#${pool}`, ['Tap drips', 'Pool closed']],
    ['porter', ['Jürgen Müller']],
    ['the tap is dripping', ['Tap drips']],
    ['Where’s the tap?', ['Tap drips']],
    ['is the', ['Pool closed']],
    // If no entry contains both words, entries with one of them are found.
    ['tap pool', ['Tap drips', 'Pool closed']],
    ['lady in 214', ['Order 214 towels', 'Tap drips']],
    ['pillows 214', ['Order 214 towels', 'Tap drips', 'Order 7 pillows']],
    ['order towles', ['Order 214 towels']],
    ['poolclosed', ['Pool closed']],
    ['2145', []],
    ['old red tap', []],
    ['rips', []],
    [' - ', []],
  ]
  for (const [typed, expected] of cases) expect(await found(ben, typed), typed).toEqual(expected)
  // A request without `q` is answered with an empty list, not with an error.
  expect(await found(ben, {})).toEqual([])
  // Searching within a list returns no guesses, since lists can't mark them as such.
  expect((await search(ben, 'tap pool')).map(({ isGuess }) => isGuess)).toEqual([true, true])
  expect(await search(ben, { q: 'tap pool', type: 9, listingObj: true })).toEqual([])
  expect(await search(ben, { q: 'wi-fi', type: 3, listingObj: true })).toHaveLength(1)
  // The comment is chosen because the title and text have no hit. The room is put in front, since
  // whole words are compared and "2146" doesn't contain "214".
  expect((await search(ben, 'geneve'))[0]?.excerpt).toBe('214 · A new seal from <b>Genève</b>, No 2146')
})

test('typed text is never interpreted as a query', async () => {
  const { found, write, search } = await openSearchHotel()
  await write('Pool <b>"closed"</b>', 'Towels & more')
  // A single word of half a million letters must neither stop the indexing nor turn up in the
  // searches below.
  await write('Endless', 'x'.repeat(500_000))
  // Separated by "|", each of these has to find the same entry, whatever its signs would mean in a
  // query. The last one repeats "pool " 200 times, which makes 1000 characters, the longest text
  // that is accepted.
  const pool =
    `^pool|pool*|-pool|+pool|(pool|pool)|"pool|pool\\|!pool|pool\0|#pool|pool AND|the pool|NOT pool|NEAR(pool|words:pool|{words}:pool|"pool" OR "@2"|${'pool '.repeat(200)}`.split(
      '|',
    )
  const nothing = `"|""|*|%|_|#|@1|😀|\u0301|
    pool'; DROP TABLE news; --|~ool|${'zz '.repeat(333)}|${'y'.repeat(999)}`.split('|')
  for (const q of pool) expect(await found(ann, q), q).toEqual(['Pool <b>"closed"</b>'])
  for (const q of nothing) expect(await found(ann, q), q).toEqual([])
  expect((await search(ann, 'towels'))[0]?.excerpt).toBe('<b>Towels</b> &amp; more')
  // Neither "9.x" nor "0" has the three numbers of a position that `parsePosition` asks for. The
  // last text is one character too long.
  for (const wrong of [{ first: '9.x' }, { first: '0' }, { q: 5 }, { q: 'x'.repeat(1001) }]) {
    await expect(search(ann, { q: 'pool', ...wrong } as never)).rejects.toThrow()
  }
})

test('users find only what they can read', async () => {
  const { app, create, edit, write, found } = await openSearchHotel()
  const { db } = app
  await write('Party for all')
  await write('Party of the kitchen', '', { public: 1, groupRecipients: [3] })
  await create('Party list')
  // "Prarty" is really in this text. Dora can't read it, so her first attempt ends empty and she
  // gets the guesses for "party", just as if the word were nowhere.
  await create('Party secret', { basicData: { isPublic: 0, text: 'Prarty in the sauna' } })
  await write('Saunalampe')
  // A template is never a result: this title is missing from all lists below, even from those of
  // its creator.
  await edit(ann, 'Party template', { editOptions: { type: 'TASK_TEMPLATE' } })
  await write('Party in Park', '', { quorlID: 2 }, cem)
  db.run("UPDATE users SET name = 'Party Fox' WHERE ID = ?", dora)

  const everything = ['Party Fox', 'Party secret', 'Party list', 'Party of the kitchen', 'Party for all']
  const open = ['Party Fox', 'Party list', 'Party for all']
  const lock = (states: string) => db.run('UPDATE memberships SET states = ? WHERE userID = ?', states, dora)
  // A change is made just before its case and stays for the following ones, so their order counts.
  // Each `lock` replaces the states that the previous one has set.
  const cases: [why: string, who: number, expected: string[], change?: () => unknown][] = [
    ['is a recipient of all entries', ben, everything],
    ['is no recipient of two entries', dora, open],
    ['is a member of another hotel', cem, ['Party in Park']],
    ['is a member of both hotels', ann, [...everything, 'Party in Park']],
    ['has no access to tasks', dora, ['Party Fox', 'Party for all'], () => lock('noTasks')],
    ['has no access to news', dora, ['Party Fox', 'Party list'], () => lock('noNews')],
    ['has no access to the list of members', dora, ['Party list', 'Party for all'], () => lock('noMembers')],
    ['is an external user', dora, [], () => lock('external,noMembers')],
    [
      'is outside the network of one hotel',
      ann,
      everything,
      () => db.run(`UPDATE quorls SET networks = '["10.0.0.0/8"]' WHERE ID = 2`),
    ],
  ]
  // Correcting typos must not reveal that a word exists in an entry that the user can't read.
  expect((await found(dora, 'prarty')).toSorted()).toEqual(open.toSorted())
  // Dora can read "Saunalampe", but "sauna" itself is only in the secret task. Guesses match whole
  // words, so the lamp isn't found. If it were, the result would tell her that "sauna" exists
  // somewhere.
  expect(await found(dora, 'suana')).toEqual([])
  for (const [why, who, expected, change] of cases) {
    change?.()
    expect((await found(who, 'party')).toSorted(), why).toEqual(expected.toSorted())
  }
})

test('filters, sorts, and loads all pages without gaps', async () => {
  const { app, call, create, act, write, found, search } = await openSearchHotel()
  await write('Lamps are in')
  await create('Change the lamp', { basicData: { isPublic: 1 } })
  await create('Lamp is out', { editOptions: { type: 'REPAIR' } })
  await write('Lamp shop in Park', '', { quorlID: 2 }, cem)
  // Gives hotel 1 a list of its own for lost property. Its `searchType` is the number by which the
  // cases below select it.
  const tool = {
    key: 'found',
    name: 'Found',
    productName: 'found',
    accessedType: 'found',
    v2_tasks_type: 'LOST_1',
    searchType: 20,
  }
  app.db.run(
    `UPDATE quorls SET tmTools = ?, products = json_insert(products, '$[#]', 'found') WHERE ID = 1`,
    JSON.stringify([tool]),
  )
  const lost = await create('Lamp left behind', {
    editOptions: { type: 'LOST_1' },
    basicData: { additionalFields: [{ name: 'storage', value: 'Safe, envelope 7' }] },
  })
  // The owner is entered only now, after the task was created and indexed. The new row in
  // `taskHistory` marks the task to be indexed again.
  await act(ben, lost, 'do', { additionalFields: [{ name: 'owner', value: 'Mrs Lindqvist' }] })
  expect([await found(ann, 'envelope'), await found(ann, 'lindqvist')]).toEqual([[lost.title], [lost.title]])
  // Row IDs in the index begin with the time of the entry, so this has to move the news to another
  // row. It becomes the last hit and the only one that is older than five days.
  app.db.run('UPDATE posts SET createTime = createTime - ? WHERE title = ?', 9 * secondsPerDay, 'Lamps are in')
  // Turns "2024-03-05" into "05.03.2024", the form in which the request takes its dates.
  const date = (days: number) =>
    new Date((unixNow() + days * secondsPerDay) * 1000).toISOString().slice(0, 10).split('-').reverse().join('.')

  // Newest first. The entries are either nine days old or from today, so a limit five days ago
  // separates them at any time of the day.
  const cases: [Partial<SearchRequest>, string[]][] = [
    [{}, ['Lamp left behind', 'Lamp shop in Park', 'Lamp is out', 'Change the lamp', 'Lamps are in']],
    [{ type: 3 }, ['Lamp shop in Park', 'Lamps are in']],
    [{ type: '10' }, ['Lamp is out']],
    [{ type: 20 }, ['Lamp left behind']],
    [{ type: 21 }, []],
    [{ quorlID: 2 }, ['Lamp shop in Park']],
    [{ quorlID: 3 }, []],
    [{ periodEnd: date(-5) }, ['Lamps are in']],
    [{ periodStart: date(-5), type: 3 }, ['Lamp shop in Park']],
  ]
  for (const [wish, expected] of cases)
    expect(await found(ann, { q: 'lamp', ...wish }), JSON.stringify(wish)).toEqual(expected)
  expect(await found(ann, { q: 'lamp', listingObj: true })).toHaveLength(5)
  // A search in a single list returns the records of that list, with `title` and `recipients`,
  // where other hits have a `headline`.
  expect(await search(ann, { q: 'lamp', type: 10, listingObj: true })).toMatchObject([
    { title: 'Lamp is out', stateString: 'inProgress', recipients: [{ recipientID: ben }] },
  ])
  // A recent text ranks higher than an old title.
  await write('Night shift', 'One lamp flickers')
  expect((await found(ann, 'lamp')).at(-1)).toBe('Lamps are in')

  for (let at = 0; at < 60; at++) await write(at % 2 ? `Lamp ${at}` : `Lamps ${at}`)
  for (const sort of ['relevance', 'time']) {
    // The five lamps from above, the night shift and these 60 make 66 hits, more than two pages of
    // 25. All titles differ, so a headline that appears twice is an entry that was returned twice.
    const seen: string[] = []
    let first: string | undefined
    do {
      const page = await call(ann, 'sphinxSearch.json', { q: 'lamp', sort, ...(first && { first }) })
      seen.push(...page.results.map((hit: SearchHit) => hit.headline))
      first = page.showMore ? page.next : undefined
    } while (first)
    expect(seen).toHaveLength(66)
    expect(new Set(seen)).toHaveLength(66)
  }
})

test('every change can be found at once', async () => {
  const { app, enter, get, call, create, edit, act, write, found, search } = await openSearchHotel()
  const ID = await write('Pool')
  await call(ann, `news/change/${ID}`, { public: 2, title: 'Garden', text: '<p>Open</p>', quorlID: 1 })
  // The old words have to leave the index as well, or "pool" would still lead to the renamed
  // entry.
  expect([await found(ben, 'pool'), await found(ben, 'garden')]).toEqual([[], ['Garden']])
  await call(ben, 'news/comments/create', { subjectID: ID, text: 'Wasps!', contentType: 'text/plain' })
  const [hit] = await search(ben, 'wasp')
  expect(hit).toMatchObject({ headline: 'Garden', excerpt: '<b>Wasps</b>!' })
  const commentID = app.db.get<{ ID: number }>('SELECT ID FROM comments')!.ID
  await call(ben, 'news/comments/delete', { subjectID: ID, id: commentID })
  expect(await found(ben, 'wasp')).toEqual([])
  await get(`/news/delete/${ID}`, enter(ann))
  expect(await found(ben, 'garden')).toEqual([])

  await create('Clean', { basicData: { locationID: 3 } })
  // The task is in room 214, one level below this floor. Its own rows don't change, so the trigger
  // on `treeNodes` has to walk down the tree to find it.
  app.db.run("UPDATE treeNodes SET name = 'Belvedere' WHERE ID = 2")
  expect(await found(ben, 'belv')).toEqual(['Clean'])

  // A series is a single hit as long as its occurrences are the same.
  const timeOptions = { start: `@${unixNow() - 60}`, repeatType: 'daily', rate: 1 } as const
  const first = await create('Count the cash', { timeOptions })
  await act(ben, first, 'do')
  const today = await search(ben, 'cash')
  expect(today).toMatchObject([{ headline: 'Count the cash', stateString: 'inProgress', repeat: { type: 'daily' } }])
  // The first occurrence is done, so the single hit has opened the next one, and `today` holds the
  // `dayID` of tomorrow.
  const tomorrow = { taskID: first.taskID, dayID: today[0]!.info!.dayID }
  expect(tomorrow.dayID).toBeGreaterThan(Number(first.dayID))
  // A series that began two days ago opens with its current occurrence.
  const meters = { timeOptions: { ...timeOptions, start: `@${unixNow() - 60 - 2 * secondsPerDay}` } }
  const { taskID, dayID } = await create('Read the meters', meters)
  await call(ben, 'tasks2/comments/create', { taskID, dayID, text: 'Box was locked', contentType: 'text/plain' })
  // The comment makes the first occurrence differ from the others, so the series becomes two hits:
  // the current occurrence and the one with the comment. Both series start at the same time of
  // day, so the current one has the `dayID` of the first cash count.
  expect(await search(ben, 'meters')).toMatchObject([{ info: { dayID: first.dayID } }, { info: { dayID } }])
  expect(await call(ben, 'tasks2/detail', { taskID })).toMatchObject({ event: { dayID: first.dayID } })
  // This comment belongs to the occurrence that is already done, and the hit has to open that one,
  // not the current one.
  await call(ben, 'tasks2/comments/create', { ...first, text: 'Ten coins short', contentType: 'text/plain' })
  expect(await search(ben, 'coin')).toMatchObject([{ info: { dayID: first.dayID } }])
  await edit(ann, 'Count the cash twice', {
    editOptions: { ...tomorrow, type: 'TASK', editMode: 'onlyMe' },
    timeOptions: { start: `@${unixNow() - 60 + secondsPerDay}` },
  })
  // Three hits: the finished occurrence with its comment, the rest of the series, and the one that
  // was edited alone.
  expect((await found(ben, 'cash')).toSorted()).toEqual(['Count the cash', 'Count the cash', 'Count the cash twice'])
})

test('changes to hundreds of entries can be found a moment later', async () => {
  const { app, found } = await openSearchHotel()
  const many = 'WITH RECURSIVE many (ID) AS (SELECT 101 UNION ALL SELECT ID + 1 FROM many WHERE ID < 300)'
  // One transaction for both inserts, so that all 200 users, 101 to 300, wait for the index at the
  // same commit.
  app.db.transaction(() => {
    app.db.run(`INSERT INTO users (ID, login, name, givenName, surName, signsOn, homequorlID, lastChange)
      ${many} SELECT ID, 'temp' || ID, 'Temp No' || ID, 'Temp', 'No' || ID, 0, 1, 1 FROM many`)
    app.db.run(`INSERT INTO memberships (quorlID, userID) ${many} SELECT 1, ID FROM many`)
  })
  const isWaiting = () => app.db.get('SELECT 1 FROM searchChanges LIMIT 1') !== undefined
  // Still waiting right after the commit, which shows that the transaction didn't index everything
  // itself. The rest follows in the background, hence the poll.
  expect(isWaiting()).toBe(true)
  await expect.poll(isWaiting).toBe(false)
  expect(await found(ben, 'temp no300')).toEqual(['Temp No300'])
})
