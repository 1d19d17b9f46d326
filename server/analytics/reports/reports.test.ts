import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import type { ArticleVersion } from '../../../api/posts/articles.ts'
import type { NotificationRecord } from '../../../api/entries/notifications.ts'
import type { ReportRun, ReportScheduleForm } from '../../../api/entries/reports.ts'
import { addNode } from '../../core/org/trees.ts'
import { secondsPerDay } from '../../core/time/time.ts'
import { readSheet, type ReadTable } from '../../core/documents/readSheet.ts'
import { createReportRenderer } from '../../reportRenderer.ts'
import type { Settings } from '../../settings.ts'
import { openHotel, simulateLongUptime } from '../../testing/fixture.ts'
import { openMailServer } from '../../testing/mailServer.ts'
import { sweepReports } from './reportFile.ts'
import { reportMaker, createDueRuns } from './runs.ts'

const [ann, ben, cem] = [1, 2, 3]
const monday = Date.UTC(2026, 11, 21, 12) / 1000

/** Ann schedules an email with the ideas of last week, every morning at half past six. */
async function createReportHotel(settings: Partial<Settings> = {}) {
  vi.useFakeTimers({ now: monday * 1000, toFake: ['Date'] })
  const hotel = await openHotel(settings)
  const { app, dataDir, enter, post } = hotel
  const makeReports = reportMaker(app)
  const call = async (userID: number, path: string, body: object) =>
    (await post(`/${path}`, body, enter(userID))).json()
  const form: ReportScheduleForm = {
    reportName: 'Ideas of the week',
    reportType: 'ideasExport',
    quorlID: 1,
    timeZone: 'Europe/London',
    isRepeat: 'Y',
    repeatBasis: 'daily',
    reportStartDate: '2026-12-21',
    reportDateTime: '0000-00-00 06:30:00',
    outputAs: 'email',
    recipientEmails: ['ann@hotel.example'],
    meta: { reportFields: ['title'], filters: { filter: '/all', duration: 'lastWeek' } },
  }
  return {
    ...hotel,
    form,
    call,
    save: (userID: number, changes: Partial<ReportScheduleForm> = {}) =>
      call(userID, 'report/saveReportSchedule', { ...form, ...changes }),
    /** Sets the clock to this many days after Monday, and runs everything that is due. */
    async runUntilDay(days: number) {
      vi.setSystemTime((monday + days * secondsPerDay) * 1000)
      createDueRuns(app.db)
      await makeReports()
    },
    runs: async (schedulerID: number): Promise<ReportRun[]> =>
      (
        await call(ann, 'report/reportQueueList', {
          listType: 'queue',
          reportSchedulerID: schedulerID,
          limit: '100',
        })
      ).reportQueueList,
    mails: () => readdirSync(join(dataDir, 'mail')).map(name => readFileSync(join(dataDir, 'mail', name), 'utf8')),
  }
}

test('runs a report when it is due, sends it once, and catches up after the server was down', async () => {
  const { app, call, save, runUntilDay, runs, mails, get, enter } = await createReportHotel()
  const { reportSchedule } = await save(ann, { reportName: 'Übergabe' })
  await runUntilDay(0)
  expect(await runs(reportSchedule.ID)).toEqual([])

  await runUntilDay(1)
  const [run] = await runs(reportSchedule.ID)
  const list = await call(ann, 'report/reportSchedulerList', {
    sort: 'nameAsc',
    reportName: 'übergabe',
    reportType: '',
  })
  expect(list.reportSchedulerList).toMatchObject([{ ID: reportSchedule.ID, hotels: 'Seaview' }])
  expect(run).toMatchObject({ reportDateTime: '2026-12-22 06:30:00', fileTitle: 'Übergabe.xlsx' })
  expect(mails()).toHaveLength(1)
  expect(mails()[0]).toContain('.xlsx')
  expect((await get(`/${run!.filePath}`, enter(ann))).rawPayload.subarray(0, 2).toString()).toBe('PK')
  expect((await get(`/${run!.filePath}`, enter(ben))).statusCode).toBe(404)

  // The server was killed before it stored that the email was in the outbox.
  app.db.run("UPDATE reportRuns SET state = 'made'")
  await runUntilDay(1)
  expect(mails()).toHaveLength(1)

  await runUntilDay(41)
  expect(await runs(reportSchedule.ID)).toHaveLength(31)
})

test('a user of two hotels finds the reports and documents of both', async () => {
  const { app, call, save, runUntilDay } = await createReportHotel()
  app.db.run("INSERT INTO rights (quorlID, module, action) VALUES (2, 'idea', 'report'), (2, 'idea', 'export')")
  await save(ann, {
    quorlID: 2,
    outputAs: 'analytics',
    meta: { reportFields: ['title'], filters: { filter: '/all', duration: 'lastWeek', quorlID: 2 } },
  })
  await runUntilDay(1)
  const listedHotels = async (userID: number, quorlID?: number) => {
    const { reportSchedulerList } = await call(userID, 'report/reportSchedulerList', { quorlID })
    const { reportQueueList } = await call(userID, 'report/reportQueueList', { listType: 'analytics', quorlID })
    return [reportSchedulerList, reportQueueList.scheduleQueue].map(all => all.map((item: ReportRun) => item.hotels))
  }
  expect(await listedHotels(ann)).toEqual([['Park'], ['Park']])
  expect(await listedHotels(ann, 1)).toEqual([[], []])
  expect(await listedHotels(ben)).toEqual([[], []])
})

test('a report leaves out entries that only its creator may read', async () => {
  const { app, dataDir, call, save, runUntilDay, runs } = await createReportHotel()
  const write = (title: string, readers: object) =>
    call(ann, 'ideas/save', { title, text: title, quorlID: 1, ...readers })
  await write('Longer breaks', { public: 2 })
  await write('Ben leaves in spring', { public: 1, recipients: [ann] })
  app.db.run('UPDATE posts SET createTime = 1')
  const { reportSchedule } = await save(ann, { meta: { reportFields: ['title'], filters: { filter: '/all' } } })
  await runUntilDay(1)
  const [run] = await runs(reportSchedule.ID)
  const sheet = await readSheet(join(dataDir, 'reports', String(run!.ID)), { rows: 10, signs: 1000 })
  expect((sheet as ReadTable).rows.map(({ cells }) => cells)).toEqual([
    ['Only ideas for everybody are included.'],
    ['Title'],
    ['Longer breaks'],
  ])
})

test.for([
  [0, 200],
  [1, 404],
] as const)('other users can open the PDF of a task, private results: %i, status: %i', async ([isPrivate, status]) => {
  const { app, call, enter, get, runUntilDay, runs, save } = await createReportHotel()
  app.db.run(`UPDATE quorls SET products = '["tasks2"]'`)
  app.db.run("INSERT INTO rights (quorlID, module, action) VALUES (1, 'tasks', 'report')")
  const { event } = await call(ann, 'tasks2/edit', {
    editOptions: { taskID: 0 },
    basicData: { head: 'How are you?', text: '', quorlID: 1, isPublic: 1 },
    stateOptions: { finishType: 'all', privateResult: isPrivate },
    timeOptions: {},
    recipients: { user: [ann] },
  })
  const filters = { taskID: event.taskID, dayID: event.dayID }
  const { reportSchedule } = await save(ann, { reportType: 'taskPDF', meta: { filters } })
  await runUntilDay(1)
  const [run] = await runs(reportSchedule.ID)
  expect((await get(`/${run!.filePath}`, enter(ben))).statusCode).toBe(status)
})

test('reports run on their day even after the system clock was ahead', async () => {
  simulateLongUptime()
  const { save, runUntilDay, runs } = await createReportHotel()
  const { reportSchedule } = await save(ann)
  for (const days of [1, 40, 1.5, 3]) await runUntilDay(days)
  expect((await runs(reportSchedule.ID)).map(({ reportDateTime }) => reportDateTime.slice(0, 10))).toEqual([
    '2026-12-24',
    '2026-12-23',
    '2026-12-22',
  ])
})

test('limits the emails and scheduled reports of a user', async () => {
  const { app, save, runUntilDay, runs, mails } = await createReportHotel()
  app.db.insert('mailsOfPeople', { userID: ann, time: monday + secondsPerDay / 2, count: 2999, isReport: 1 })
  const recipientEmails = ['ann@hotel.example', 'ben@hotel.example']
  const { reportSchedule } = await save(ann, { recipientEmails })
  await runUntilDay(1)
  expect((await runs(reportSchedule.ID))[0]!.failure).toMatch(/Too many e-mails for one day/)
  expect(mails()).toEqual([])

  app.db.run(`
    WITH RECURSIVE numbers (number) AS (SELECT 2 UNION ALL SELECT number + 1 FROM numbers WHERE number < 1000)
    INSERT INTO reportSchedules (quorlID, createrID, createTime, reportName, reportType, time, outputAs, meta)
    SELECT quorlID, createrID, createTime, reportName, reportType, time, outputAs, meta FROM reportSchedules, numbers`)
  expect((await save(ann)).error).toMatch(/too many/)
  // If the user has reached the limit, existing schedules can still be changed.
  expect((await save(ann, { reportSchedulerID: reportSchedule.ID })).success).toBe(true)

  // The total size is limited, too, since the list of the hotel contains all of them.
  app.db.run('DELETE FROM reportSchedules WHERE ID > 1')
  app.db.run("UPDATE reportSchedules SET meta = json_object('filters', ?)", 'x'.repeat(2_000_000))
  expect((await save(ann)).error).toMatch(/too many/)
})

test('a report names recipients whom it did not reach, and is sent again when an address is corrected', async () => {
  const { mails, smtpUrl } = await openMailServer({ answers: ['250 Fine', '550 Unknown', '450 Later'] })
  const { app, call, save, runUntilDay, runs } = await createReportHotel({ smtpUrl })
  app.db.run("UPDATE users SET language = 'de_DE.utf8.stavora' WHERE ID = ?", ann)
  const [here, wrong, late] = ['ann@hotel.example', 'bne@hotel.example', 'cem@hotel.example']
  const { reportSchedule } = await save(ann, { recipientEmails: [here, wrong, late] })
  await runUntilDay(1)
  const problem = async () => (await runs(reportSchedule.ID))[0]!.failure
  await vi.waitFor(async () =>
    expect(await problem()).toBe(`Der Mailserver lehnt ${wrong} ab. Noch unterwegs zu ${late}.`),
  )
  expect(mails).toHaveLength(1)

  await save(ann, { reportSchedulerID: reportSchedule.ID, recipientEmails: [here, 'ben@hotel.example', late] })
  await runUntilDay(1)
  await vi.waitFor(() => expect(mails[1]).toContain('To: ben@hotel.example'))
  await vi.waitFor(async () => expect(await problem()).toBe(`Noch unterwegs zu ${late}.`))
  await call(ann, `report/deleteReport/${reportSchedule.ID}`, {})
  expect(readdirSync(join(app.settings.dataDir, 'outbox'))).toEqual([])
})

test('emails are in the language of the recipient, or of the creator for unknown addresses', async () => {
  const { app, save, runUntilDay, mails } = await createReportHotel()
  app.db.run("UPDATE users SET language = 'de_DE.utf8.stavora', email = 'Ben@hotel.example' WHERE ID = ?", ben)
  await save(ann, { recipientEmails: ['ben@hotel.example', 'owner@outside.example'] })
  await runUntilDay(1)
  const mailTo = (address: string) => mails().find(mail => mail.includes(`To: ${address}`))
  expect(mailTo('ben@hotel.example')).toContain('Anhang')
  expect(mailTo('owner@outside.example')).toContain('is attached.')
})

test('a user who has left gets no more emails, even from schedules of colleagues', async () => {
  const { app, save, runUntilDay, runs, mails } = await createReportHotel()
  app.db.run("UPDATE users SET email = 'ben@home.example' WHERE ID = ?", ben)
  const { reportSchedule } = await save(ann, { recipientEmails: ['Ben@home.example', 'owner@outside.example'] })
  const leave = (isActivated: string) =>
    app.db.run('UPDATE memberships SET isActivated = ? WHERE userID = ?', isActivated, ben)
  leave('0')
  await runUntilDay(1)
  expect(mails().map(mail => /^To: (.*)/m.exec(mail)![1])).toEqual(['owner@outside.example'])
  expect((await runs(reportSchedule.ID))[0]!.failure).toBe('No longer works here: Ben@home.example')
  leave('1')
  await runUntilDay(2)
  expect(mails()).toHaveLength(3)
})

test('an article contains only the latest report, each in a new version', async () => {
  const { app, call, save, runUntilDay } = await createReportHotel()
  const parentID = addNode(app.db, { tree: 'handbookCats', quorlID: 1, parentID: null, name: 'All', createTime: 1 })
  const category = addNode(app.db, { tree: 'handbookCats', quorlID: 1, parentID, name: 'Figures', createTime: 1 })
  const content = { title: 'Our ideas', text: '<p>Each morning</p>', quorlID: 1, category }
  const { article } = await call(ann, 'article/create', content)
  const intoIt = { outputAs: 'article', outputObjectID: article.ID } as const
  const { reportSchedule } = await save(ann, intoIt)
  expect(reportSchedule.article).toBe('Our ideas')
  await runUntilDay(1)
  await save(ann, { ...intoIt, reportSchedulerID: reportSchedule.ID, reportName: 'Ideas' })
  await runUntilDay(2)
  const { versions } = await call(ann, `article/getArticleVersions/${article.ID}`, { versionNumber: null })
  const files = versions.map(({ attachements }: ArticleVersion) => attachements.map(({ title }) => title))
  expect(files).toEqual([['Ideas.xlsx'], ['Ideas of the week.xlsx'], []])

  await call(ann, `article/delete/${article.ID}`, {})
  await runUntilDay(3)
  expect(app.db.get('SELECT pauseReason FROM reportSchedules')).toEqual({ pauseReason: 'This no longer exists.' })
})

test('saving a schedule makes the user its creator, and a later time on the same day causes another run', async () => {
  const { app, save, runUntilDay, runs, call, get, enter } = await createReportHotel()
  const { reportSchedule } = await save(ann)
  const changes = { reportSchedulerID: reportSchedule.ID, reportDateTime: '0000-00-00 18:00:00' }
  await runUntilDay(1)
  expect((await save(ben, changes)).error).toMatch(/no longer exists/)

  app.db.run("INSERT INTO rights (quorlID, module, action) VALUES (1, 'idea', 'report'), (1, 'idea', 'export')")
  expect((await save(ben, changes)).reportSchedule.createrID).toBe(ben)
  // Ann opened the form before Ben saved.
  expect((await save(ann, { ...changes, version: reportSchedule.version })).error).toMatch(/has changed/)
  await runUntilDay(1.5)
  const made = await runs(reportSchedule.ID)
  expect(made.map(({ reportDateTime }) => reportDateTime)).toEqual(['2026-12-22 18:00:00', '2026-12-22 06:30:00'])

  // The document covers another hotel, too.
  app.db.run("UPDATE reportRuns SET quorlIDs = '[1, 2]'")
  const statusFor = async (at: number, userID: number) =>
    (await get(`/${made[at]!.filePath}`, enter(userID))).statusCode
  expect([await statusFor(0, ben), await statusFor(0, ann)]).toEqual([200, 404])
  // The new creator can't open documents that were made for the previous one.
  expect([await statusFor(1, ben), await statusFor(1, ann)]).toEqual([404, 200])
  // Users who have left can't open their own documents, either.
  app.db.run("UPDATE reportRuns SET quorlIDs = '[1]'")
  app.db.run('DELETE FROM memberships WHERE userID = ? AND quorlID = 1', ann)
  expect(await statusFor(1, ann)).toBe(404)

  const file = join(app.settings.dataDir, 'reports', String(made[0]!.ID))
  expect(existsSync(file)).toBe(true)
  await call(ben, `report/deleteReport/${reportSchedule.ID}`, {})
  expect(existsSync(file)).toBe(false)
})

test('deletes only files whose report no longer exists', async () => {
  const { app, dataDir, save, runUntilDay } = await createReportHotel()
  await save(ann)
  await runUntilDay(1)
  const [kept = ''] = readdirSync(join(dataDir, 'reports'))
  // A server that was killed at the wrong moment leaves such files.
  for (const name of ['700', '701.part']) writeFileSync(join(dataDir, 'reports', name), 'PK')
  await sweepReports(app)
  expect(readdirSync(join(dataDir, 'reports'))).toEqual([kept])
})

test('a schedule pauses and says why if its creator has left or lost the permission', async () => {
  const { app, save, runUntilDay, runs, call } = await createReportHotel()
  const { reportSchedule } = await save(ann)
  app.db.run('DELETE FROM groupMembers WHERE userID = ?', ann)
  // The server was down for three of the runs.
  await runUntilDay(3)
  expect((await runs(reportSchedule.ID))[0]!.failure).toMatch(/no longer has the right/)
  const notificationsOf = async (userID: number): Promise<string[]> =>
    (await call(userID, 'notifications.json', {})).notifications.map(
      ({ itemTitle, headline }: NotificationRecord) => `${itemTitle}: ${headline}`,
    )
  // The creator of the schedule is notified until they have looked at it, even if they have no permission to resume it.
  const expectedNotifications = ['Ideas of the week: Report paused. Scheduled by Ann Lee']
  expect([await notificationsOf(ann), await notificationsOf(cem)]).toEqual([expectedNotifications, []])
  expect(app.db.all('SELECT action FROM notifications')).toEqual([{ action: 'stop' }])
  const { reportScheduler } = await call(ann, 'report/reportSchedulerDetail', { reportSchedulerID: reportSchedule.ID })
  expect(reportScheduler).toMatchObject({
    reportStatus: 'paused',
    pauseReason: expect.stringMatching(/right/),
    mayEdit: false,
  })
  expect(await notificationsOf(ann)).toEqual([])

  // The schedule stays paused until a user with the permission takes it over.
  const changes = { reportSchedulerID: reportSchedule.ID }
  expect((await call(ann, 'report/changeStatus', { ...changes, status: 'active' })).error).toMatch(/right/)
  app.db.run("INSERT INTO rights (quorlID, module, action) VALUES (1, 'idea', 'report'), (1, 'idea', 'export')")
  const { reportSchedule: takenOver } = await save(ben, changes)
  expect(takenOver).toMatchObject({ reportStatus: 'active', mayEdit: true })
  expect(takenOver.pauseReason).toBeUndefined()
})

test('resuming a report whose creator has left makes the user its creator', async () => {
  const { app, save, runUntilDay, call } = await createReportHotel()
  const { reportSchedule } = await save(ann)
  app.db.run("INSERT INTO rights (quorlID, module, action) VALUES (1, 'idea', 'report'), (1, 'idea', 'export')")
  app.db.run("UPDATE memberships SET isActivated = '0' WHERE userID = ?", ann)
  await runUntilDay(1)
  const report = { reportSchedulerID: reportSchedule.ID }
  expect((await call(ben, 'report/changeStatus', { ...report, status: 'active' })).success).toBe(true)
  const { reportScheduler } = await call(ben, 'report/reportSchedulerDetail', report)
  expect(reportScheduler).toMatchObject({ reportStatus: 'active', createrID: ben })
})

test('a recipient who is removed while the report is generated does not get it', async () => {
  const { app, save, runUntilDay, mails, runs } = await createReportHotel()
  const { reportSchedule } = await save(ann, { recipientEmails: ['ann@hotel.example', 'gone@hotel.example'] })
  const { makeReport } = app
  app.makeReport = async (...order) => {
    const made = await makeReport(...order)
    app.makeReport = makeReport
    await save(ann, { reportSchedulerID: reportSchedule.ID, reportName: 'Without her' })
    return made
  }
  await runUntilDay(1)
  expect(mails()).toEqual([expect.stringContaining('Without her')])
  expect(mails()[0]).not.toContain('gone@hotel.example')
  expect(await runs(reportSchedule.ID)).toHaveLength(1)
})

test('a worker thread generates reports, or returns why it cannot', async () => {
  const { app, save, runUntilDay, runs } = await createReportHotel()
  app.makeReport = createReportRenderer(app)
  const { reportSchedule } = await save(ann)
  await runUntilDay(1)
  expect((await runs(reportSchedule.ID))[0]!.fileTitle).toBe('Ideas of the week.xlsx')
  app.db.run('DELETE FROM memberships WHERE userID = ?', ann)
  await runUntilDay(2)
  expect(app.db.get('SELECT reportStatus, pauseReason FROM reportSchedules')).toMatchObject({
    reportStatus: 'paused',
    pauseReason: expect.stringMatching(/this hotel/),
  })
})

test('retries a failed report once, and a slow report does not delay others', async () => {
  const { app, save, runUntilDay, runs } = await createReportHotel()
  const { makeReport } = app
  const [slow, broken, sound] = [await save(ann), await save(ann), await save(ann)].map(
    ({ reportSchedule }) => reportSchedule.ID,
  )
  let release: (() => void) | undefined
  let attempts = 0
  app.makeReport = async (run, schedule) => {
    if (schedule.ID === slow && !release) await new Promise<void>(done => (release = done))
    if (schedule.ID === broken || (schedule.ID === sound && !attempts++)) throw new Error('The thread has ended')
    return makeReport(run, schedule)
  }
  const first = runUntilDay(1)
  await vi.waitFor(async () => expect((await runs(sound))[0]!.filePath).toBeTruthy(), { timeout: 20_000 })
  expect((await runs(broken))[0]!.failure).toMatch(/could not be created/)
  const late = (await save(ann)).reportSchedule.ID
  await runUntilDay(2)
  // The loop that is still delivering the previous report generates this one, too.
  await vi.waitFor(async () => expect((await runs(late))[0]!.filePath).toBeTruthy(), { timeout: 20_000 })
  release!()
  await first
})

test('a user with many reports does not block those of others', async () => {
  const { app, save, runUntilDay, runs } = await createReportHotel()
  app.db.run("INSERT INTO rights (quorlID, module, action) VALUES (1, 'idea', 'report'), (1, 'idea', 'export')")
  const { makeReport } = app
  let release = () => {}
  const long = new Promise<void>(end => (release = end))
  app.makeReport = async (run, schedule) => {
    if (schedule.createrID === ann) await long
    return makeReport(run, schedule)
  }
  for (let count = 0; count < 4; count++) await save(ann)
  const { reportSchedule } = await save(ben)
  const all = runUntilDay(1)
  await vi.waitFor(async () => expect((await runs(reportSchedule.ID))[0]!.filePath).toBeTruthy())
  release()
  await all
  expect(app.db.all("SELECT 1 FROM reportRuns WHERE state = 'done'")).toHaveLength(5)
})

test('leaves out a hotel that the creator may no longer see, and names it in the file', async () => {
  const { app, dataDir, save, runUntilDay, runs } = await createReportHotel()
  app.db.run("INSERT INTO rights (quorlID, module, action) VALUES (2, 'idea', 'export')")
  const { reportSchedule } = await save(ann)
  await runUntilDay(1)
  expect((await runs(reportSchedule.ID))[0]!.remark).toBeUndefined()

  app.db.run('DELETE FROM memberships WHERE userID = ? AND quorlID = 2', ann)
  await runUntilDay(2)
  const [run] = await runs(reportSchedule.ID)
  expect(run!.remark).toBe('Left out because the creator no longer has access: Park')
  const sheet = await readSheet(join(dataDir, 'reports', String(run!.ID)), { rows: 10, signs: 1000 })
  expect((sheet as ReadTable).rows[0]!.cells).toEqual([expect.stringContaining(`${run!.remark} · `)])

  app.db.run('DELETE FROM memberships WHERE userID = ?', ann)
  await runUntilDay(3)
  const { pauseReason } = app.db.get<{ pauseReason: string }>('SELECT pauseReason FROM reportSchedules')!
  expect(pauseReason).toBe('Whoever made this report may no longer see any of its hotels.')
})

test.for<[string, number, Partial<ReportScheduleForm>, RegExp]>([
  ['without the permission', ben, {}, /permission/],
  ['by a user of another hotel', cem, {}, /hotel/],
  ['without a name', ann, { reportName: ' ' }, /validationFailure/],
  ['with invalid options for the PDF', ann, { meta: { filters: { pdfOption: 5 } } }, /pdfOption/],
  ['with too many filters', ann, { meta: { filters: { q: 'x'.repeat(60_000) } } }, /large/],
  ['without a valid address', ann, { recipientEmails: ['ann'] }, /e-mail/],
  ['on a past day', ann, { isRepeat: 'N', reportDateTime: '2026-12-20 06:30:00' }, /date/],
  ['without the filters that it needs', ann, { meta: {} }, /validationFailure/],
  [
    'without the period that it needs',
    ann,
    { reportType: 'workGroupExport', meta: { filters: { selectedQuorl: 1, duration: 'overall' } } },
    /validationFailure/,
  ],
  ['of a type that can only be exported manually', ann, { reportType: 'appointmentPDF' }, /permission/],
])('rejects a schedule %s', async ([, userID, changes, reason]) => {
  const { save } = await createReportHotel()
  expect((await save(userID, changes)).error).toMatch(reason)
})
