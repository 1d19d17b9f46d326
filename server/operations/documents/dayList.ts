import type { Id } from '../../../api/common.ts'
import { hasValue } from '../../../api/common.ts'
import { guestPhrases } from '../../../api/operations/works/guestPhrases.ts'
import type { WorkGroup } from '../../../api/operations/works/records.ts'
import type { WorkUnit } from '../../../api/operations/works/rooms.ts'
import { isFinished } from '../../../api/operations/works/steps.ts'
import type { Content, TableCell } from 'pdfmake/interfaces.js'
import { inBatches } from '../../core/concurrency/renderInWorker.ts'
import { namesOf } from '../../core/org/names.ts'
import type { PdfPart } from '../../core/documents/pdf.ts'
import { idSchema, objectSchema, stringSchema } from '../../core/requests/schemas.ts'
import type { PdfReport } from '../../entries/reports/report.ts'
import { allPathNames } from '../../tasks/categories.ts'
import { daysText, requireDay } from '../requestedDays.ts'
import { labelsOfQuorl } from '../labels/labels.ts'
import { requireWorkAccess } from '../works/openWork.ts'
import { planDay } from '../planning/planDay.ts'
import { staysOn, workRecords } from '../works/records.ts'
import { worksOfDay } from '../works/rows.ts'
import { checklistsBelow, commentsBelow } from './rowDetails.ts'
import { clockText, wordingOf } from './wording.ts'

interface Asked {
  day: string
  quorlID: Id
  routineGroup?: string
  userID?: Id
  routineID?: Id
  /** Limits the list to guest rooms or to common areas. */
  roomType?: WorkUnit['roomType']
}

/** PDF with the works of a day, grouped by assignee, to be printed and taken along. */
export const dayList: PdfReport<Asked> = {
  type: 'workListPDF',
  caption: ({ t }) => t('Work list', 'housekeeping'),
  group: 'housekeeping',
  accessedType: 'housekeeping',
  asked: objectSchema(
    { day: stringSchema(10), quorlID: idSchema },
    {
      routineGroup: stringSchema(100),
      userID: idSchema,
      routineID: idSchema,
      roomType: { enum: ['room', 'commonArea'] },
    },
  ),
  content(reader, { routineGroup, userID, routineID, roomType, pdfOption, ...wanted }) {
    const { texts, timezone } = reader
    const { db } = reader.server
    const { t } = texts
    const flavour = routineGroup === 'ppm' ? 'ppm' : 'housekeeping'
    const quorlID = requireWorkAccess(reader, wanted.quorlID, flavour, 'all')
    const day = requireDay(wanted.day)
    planDay(db, quorlID, flavour, day)
    const wording = wordingOf(db, quorlID, flavour, texts)
    const isOptionSet = (name: string) => hasValue(pdfOption[name])

    const inGroup = new Set(
      wording.routines.flatMap(({ ID, stepGroup }) => (!routineGroup || stepGroup === routineGroup ? ID : [])),
    )
    const rooms = new Set(
      db
        .all<{ ID: number }>('SELECT ID FROM workUnits WHERE quorlID = ? AND roomType = ?', quorlID, roomType ?? '')
        .map(({ ID }) => ID),
    )
    const dayWorks = worksOfDay(db, quorlID, flavour, day).filter(
      work =>
        inGroup.has(work.routineID) &&
        (!routineID || work.routineID === Number(routineID)) &&
        (!roomType || rooms.has(work.unitID)) &&
        (!userID || work.userID === Number(userID)) &&
        // Closed rooms are left out, but maintenance that was missed stays on the list.
        (flavour === 'ppm' || work.status !== 'inactive'),
    )
    const works = workRecords(
      db,
      dayWorks.filter(
        work =>
          (isOptionSet('showDone') || !isFinished(work.status)) && (!isOptionSet('showAssignedOnly') || work.userID),
      ),
    )
    const details = [
      ...(isOptionSet('checklists') ? [checklistsBelow(db, works)] : []),
      ...(isOptionSet('comments') ? [commentsBelow(db, works, texts, timezone)] : []),
    ]
    const names = namesOf(db, { people: works.map(work => work.userID) }, texts, timezone)
    const { compare } = new Intl.Collator(texts.locale)
    const number = new Intl.NumberFormat(texts.locale)
    const placeOf = ({ workUnit: { type, objID, locationID } }: WorkGroup) =>
      Number(type === 'location' ? objID : locationID)
    const paths = allPathNames(db, flavour === 'ppm' ? works.map(placeOf).filter(Boolean) : [])
    const stays = flavour === 'ppm' ? [] : staysOn(db, [...new Set(dayWorks.map(({ unitID }) => unitID))], day)
    const overnightStays = Map.groupBy(
      stays.filter(({ departure }) => departure > day),
      ({ unitID }) => unitID,
    )
    const labels = new Map(labelsOfQuorl(db, quorlID, flavour).map(({ ID, name }) => [ID, name]))

    const detailsOf = (work: WorkGroup): TableCell[][] => {
      const stack = details.flatMap(one => one.get(Number(work.ID)) ?? [])
      return stack.length ? [[{ stack, colSpan: head.length, margin: [12, 0, 0, 4] }]] : []
    }
    const row = (work: WorkGroup): TableCell[] => {
      const entries = Object.values(work.works)
      const notes = entries.flatMap(({ condition, fromUnitStatus }) =>
        condition === 'checkout'
          ? []
          : [fromUnitStatus?.custom.text, fromUnitStatus?.custom.guestNotes, ...(fromUnitStatus?.notes ?? [])],
      )
      const guests = (overnightStays.get(Number(work.unitID)) ?? []).map(stay => guestPhrases(stay, texts).join(', '))
      const labelNames = new Set(
        entries.flatMap(one => one.workLabels.map(({ labelID }) => labels.get(Number(labelID)))),
      )
      return [
        { text: work.workUnit.name, bold: true },
        work.tasks?.map(({ name }) => name).join(', ') ??
          [...(routineID ? [] : [wording.routine(work)]), ...work.conditions.map(wording.condition)].join(', '),
        wording.state(work),
        ...(flavour === 'ppm'
          ? [paths.get(placeOf(work))?.join(' > ') ?? '']
          : [clockText(work.etd), clockText(work.eta)]),
        [...guests, ...(isOptionSet('labels') ? labelNames : []), ...notes].filter(Boolean).join('\n'),
        { text: number.format(work.credits), alignment: 'right' },
      ]
    }
    const head = [
      flavour === 'ppm' ? t('Name', 'housekeeping') : t('Room', 'housekeeping'),
      t('Type', 'housekeeping'),
      t('State', 'tasks'),
      ...(flavour === 'ppm' ? [t('Location', 'asset')] : [wording.condition('checkout'), wording.condition('checkin')]),
      t('Notes', 'housekeeping'),
      t('Credits', 'housekeeping'),
    ].map((text): TableCell => ({ text, bold: true }))
    const sum = (list: { credits: number }[]) => number.format(list.reduce((all, { credits }) => all + credits, 0))

    const people = [...Map.groupBy(works, work => Number(work.userID))].sort(
      ([a], [b]) => Number(!a) - Number(!b) || compare(names.person(a), names.person(b)),
    )
    const parts = people.flatMap(([person, printedWorks], at): PdfPart[] => {
      const heading: Content = {
        text: `${person ? names.person(person) : t('Unassigned', 'housekeeping')} (${printedWorks.length})`,
        style: 'heading',
        ...(at && isOptionSet('newPagePerUser') && { pageBreak: 'before' as const }),
      }
      // The totals include works that aren't printed.
      const allWorks = dayWorks.filter(work => Number(work.userID) === person)
      const done = allWorks.filter(({ status }) => isFinished(status))
      const credits = [
        ...(isOptionSet('creditsTotal') ? [texts.labelled(t('Credits', 'housekeeping'), sum(allWorks))] : []),
        ...(isOptionSet('creditsDone') ? [texts.labelled(t('Done', 'housekeeping'), sum(done))] : []),
      ]
      const totals = credits.length ? [{ text: credits.join(' · '), style: 'quiet' }] : []
      const table = {
        headerRows: 1,
        widths: ['auto', 90, '*', ...(flavour === 'ppm' ? ['*'] : ['auto', 'auto']), '*', 45],
        body: [head, ...printedWorks.flatMap(work => [row(work), ...detailsOf(work)])],
      }
      return [heading, { table, layout: 'rows' }, ...totals]
    })
    const title = `${t('Work list', 'housekeeping')} ${daysText(texts, day)}`
    const none = works.length ? [] : [t('There is nothing to do on this day.', 'housekeeping')]
    return { title, parts: inBatches<PdfPart>([{ text: title, style: 'title' }, ...none, ...parts], 20) }
  },
}
