import type { FastifyInstance } from 'fastify'
import { defaultLanguage } from '../../../api/texts/catalogIDs.ts'
import type { Id } from '../../../api/common.ts'
import { ownSession } from '../../core/accounts/sessions.ts'
import type { Database } from '../../core/data/database.ts'
import { visibleQuorls } from '../../core/house/directory.ts'
import { requireQuorl, sessionOf, type Asker } from '../../core/house/access.ts'
import { textsOf, type Texts } from '../../core/texts.ts'
import { quorlNames } from '../../entries/reports/filters.ts'
import { readerOf, type Reader, type Report } from '../../entries/reports/report.ts'
import { mayReport } from './reportTypes.ts'
import type { ScheduleRow } from './scheduleRow.ts'
import { NotHers } from './whyNot.ts'

/** The one whose reports somebody asks for, or all in which she may have any. */
export const askedHotels = (asker: Asker, quorlID?: Id | null): number[] =>
  Number(quorlID) ? [requireQuorl(asker, Number(quorlID))] : visibleQuorls(asker.server.db, sessionOf(asker)).open

/** The hotels that a report tells of. */
export const toldQuorls = (report: Report, reader: Reader, asked: object): number[] =>
  report.quorls?.(reader, asked as never) ?? [reader.quorlID]

/** It is kept, and read by others. */
function reasonFor(isThere: boolean, count: number): string {
  const { t } = textsOf(defaultLanguage)
  if (isThere) return t('Whoever made this report no longer has the right to do so.', 'report')
  return count > 1
    ? t('Whoever made this report may no longer see any of its hotels.', 'report')
    : t('Whoever made this report no longer works in this hotel.', 'report')
}

const mostNamed = 3

/** What hotels are called together: by their names as long as they are few, else by that of their cluster. */
export function placeName(db: Database, quorlIDs: number[], { t, locale }: Texts): string {
  const names = [...quorlNames(db, quorlIDs).values()]
  if (names.length <= mostNamed) return new Intl.ListFormat(locale).format(names)
  const cluster = db.get<{ name: string }>(
    `SELECT name FROM analyticsAreas WHERE ?1 =
       (SELECT json_group_array(quorlID ORDER BY quorlID) FROM analyticsAreaQuorls WHERE areaID = analyticsAreas.ID)`,
    JSON.stringify(quorlIDs.toSorted((a, b) => a - b)),
  )
  return cluster?.name ?? t('All properties', 'statistic')
}

interface Told {
  reader: Reader
  quorlIDs: number[]
  /** Of which it told before. */
  leftOut: number[]
}

/** For whom a report is made, and what of it she may still see. */
export function openHotels(app: FastifyInstance, schedule: ScheduleRow, report: Report, asked: object): Told {
  const { createrID, quorlID, reportType } = schedule
  const asker = { server: app, session: ownSession(app.db, createrID) }
  const { open } = visibleQuorls(app.db, asker.session)
  const reader = readerOf(asker, quorlID)
  const quorlIDs = toldQuorls(report, reader, asked).filter(ID => report.areOpen || open.includes(ID))
  const former = JSON.parse(schedule.quorlIDs) as number[]
  const here =
    quorlIDs.length && [quorlID, ...quorlIDs].find(ID => open.includes(ID) && mayReport(asker, reportType, ID))
  if (!here)
    throw new NotHers(
      reasonFor(
        [quorlID, ...former].some(ID => open.includes(ID)),
        former.length,
      ),
    )
  return { reader: { ...reader, quorlID: here }, quorlIDs, leftOut: former.filter(ID => !quorlIDs.includes(ID)) }
}

/** "... are left out: Hill House"; nothing where all are told of. */
export function leftOutText(db: Database, quorlIDs: number[], { t, locale }: Texts): string | undefined {
  const names = [...quorlNames(db, quorlIDs).values()]
  if (!names.length) return undefined
  return t('Hotels that the creator may no longer see are left out: %hotels', 'report', {
    '%hotels': new Intl.ListFormat(locale).format(names),
  })
}
