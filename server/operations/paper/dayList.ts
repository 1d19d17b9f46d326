import type { Id } from '../../../api/common.ts'
import { hasValue } from '../../../api/common.ts'
import type { WorkGroup } from '../../../api/works/records.ts'
import { isFinished } from '../../../api/works/steps.ts'
import type { Content, TableCell } from 'pdfmake/interfaces.js'
import { inPieces } from '../../core/aside/aside.ts'
import { namesOf } from '../../core/house/names.ts'
import type { PdfPart } from '../../core/paper/pdf.ts'
import { id, record, text } from '../../core/requests/schemas.ts'
import type { PaperReport } from '../../entries/reports/report.ts'
import { requireDay } from '../days.ts'
import { labelsOfQuorl } from '../labels.ts'
import { requireWorks } from '../openWork.ts'
import { planDay } from '../planning/planDay.ts'
import { workRecords } from '../records.ts'
import { worksOfDay } from '../rows.ts'
import { clockText, wordsOf } from './words.ts'

interface Asked {
  day: string
  quorlID: Id
  routineGroup?: string
  userID?: Id
  routineID?: Id
}

/** The day's works, one person after the other: for whoever goes round with a clipboard. */
export const dayList: PaperReport<Asked> = {
  type: 'workListPDF',
  caption: ({ t }) => t('Work list', 'housekeeping'),
  group: 'housekeeping',
  accessedType: 'housekeeping',
  asked: record({ day: text(10), quorlID: id }, { routineGroup: text(100), userID: id, routineID: id }),
  paper(reader, { routineGroup, userID, routineID, pdfOption, ...asked }) {
    const { texts, timezone } = reader
    const { db } = reader.server
    const { t } = texts
    const flavour = routineGroup === 'ppm' ? 'ppm' : 'housekeeping'
    const quorlID = requireWorks(reader, asked.quorlID, flavour, 'all')
    const day = requireDay(asked.day)
    planDay(db, quorlID, flavour, day)
    const words = wordsOf(db, quorlID, flavour, texts)
    const option = (name: string) => hasValue(pdfOption[name])

    const inGroup = new Set(
      words.routines.flatMap(({ ID, stepGroup }) => (!routineGroup || stepGroup === routineGroup ? ID : [])),
    )
    const works = workRecords(
      db,
      worksOfDay(db, quorlID, flavour, day).filter(
        work =>
          inGroup.has(work.routineID) &&
          (!routineID || work.routineID === Number(routineID)) &&
          (!userID || work.userID === Number(userID)) &&
          (option('showDone') || !isFinished(work.status)) &&
          (!option('showAssignedOnly') || work.userID),
      ),
    )
    const names = namesOf(db, { people: works.map(one => one.userID) }, texts, timezone)
    const labels = new Map(labelsOfQuorl(db, quorlID, flavour).map(({ ID, name }) => [ID, name]))

    const row = (work: WorkGroup): TableCell[] => {
      const entries = Object.values(work.works)
      const notes = entries.flatMap(({ condition, fromUnitStatus }) =>
        condition === 'checkout'
          ? []
          : [fromUnitStatus?.custom.text, fromUnitStatus?.custom.guestNotes, ...(fromUnitStatus?.notes ?? [])],
      )
      const own = new Set(entries.flatMap(one => one.workLabels.map(({ labelID }) => labels.get(Number(labelID)))))
      return [
        { text: work.workUnit.name, bold: true },
        work.tasks?.map(({ name }) => name).join(', ') ??
          [...(routineID ? [] : [words.routine(work)]), ...work.conditions.map(words.condition)].join(', '),
        words.state(work),
        clockText(work.etd),
        clockText(work.eta),
        [...(option('labels') ? own : []), ...notes].filter(Boolean).join('\n'),
        { text: String(work.credits), alignment: 'right' },
      ]
    }
    const head = [
      t('Room', 'housekeeping'),
      t('Type', 'housekeeping'),
      t('State', 'tasks'),
      words.condition('checkout'),
      words.condition('checkin'),
      t('Notes', 'housekeeping'),
      t('Credits', 'housekeeping'),
    ].map((text): TableCell => ({ text, bold: true }))
    const sum = (list: WorkGroup[]) => list.reduce((all, { credits }) => all + credits, 0)

    const people = [...Map.groupBy(works, work => Number(work.userID))].sort(
      ([a], [b]) => Number(!a) - Number(!b) || a - b,
    )
    const parts = people.flatMap(([person, own], at): PdfPart[] => {
      const heading: Content = {
        text: `${person ? names.person(person) : t('Unassigned', 'housekeeping')} (${own.length})`,
        style: 'heading',
        ...(at && option('newPagePerUser') && { pageBreak: 'before' as const }),
      }
      const totals = option('creditsTotal')
        ? [{ text: `${t('Credits', 'housekeeping')}: ${sum(own)}`, style: 'quiet' }]
        : []
      const table = { headerRows: 1, widths: [40, 90, '*', 55, 45, '*', 45], body: [head, ...own.map(row)] }
      return [heading, { table, layout: 'rows' }, ...totals]
    })
    const title = `${t('Work list', 'housekeeping')} ${asked.day}`
    const none = works.length ? [] : [t('There is nothing to do for you on this day.', 'housekeeping')]
    return { title, parts: inPieces<PdfPart>([{ text: title, style: 'title' }, ...none, ...parts], 20) }
  },
}
