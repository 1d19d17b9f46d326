import type { Id } from '../../../api/common.ts'
import { hasValue } from '../../../api/common.ts'
import type { Day } from '../../../api/time/days.ts'
import { guestPhrases } from '../../../api/operations/works/guestPhrases.ts'
import type { WorkGroup } from '../../../api/operations/works/records.ts'
import type { Flavour, WorkUnit } from '../../../api/operations/works/rooms.ts'
import { isFinished } from '../../../api/operations/works/steps.ts'
import type { Content, ContentText, TableCell } from 'pdfmake/interfaces.js'
import { inBatches } from '../../core/concurrency/renderInWorker.ts'
import { createFormatter } from '../../core/org/formatter.ts'
import type { PdfPart } from '../../core/documents/pdf.ts'
import { idSchema, objectSchema, stringSchema } from '../../core/requests/schemas.ts'
import type { PdfReport, ReportContext } from '../../entries/reports/report.ts'
import { allPathNames } from '../../tasks/categories.ts'
import { daysText, requireDay } from '../requestedDays.ts'
import { labelsOfQuorl } from '../labels/labels.ts'
import { requireWorkAccess } from '../works/openWork.ts'
import { planDay } from '../planning/planDay.ts'
import { staysOn, workRecords } from '../works/records.ts'
import { worksOfDay, type WorkRow } from '../works/rows.ts'
import { checklistsBelow, commentsBelow } from './rowDetails.ts'
import { clockText, wordingOf } from './wording.ts'

interface ListFilters {
  day: string
  quorlID: Id
  routineGroup?: string
  userID?: Id
  routineID?: Id
  /** Limits the list to guest rooms or to common areas. */
  roomType?: WorkUnit['roomType']
}

/** The hotel and the day whose works are printed, and who reads them. */
interface PrintedDay {
  reader: ReportContext
  quorlID: number
  flavour: Flavour
  day: Day
  wording: ReturnType<typeof wordingOf>
  numberFormat: Intl.NumberFormat
  /** Whether the user has ticked an option of the PDF, such as "comments". */
  isOptionSet: (name: string) => boolean
}

interface ListColumn {
  title: string
  width: string | number
  cell: (work: WorkGroup) => TableCell
}

/** PDF with the works of a day, grouped by assignee, to be printed and taken along. */
export const dayList: PdfReport<ListFilters> = {
  type: 'workListPDF',
  caption: ({ t }) => t('Work list', 'housekeeping'),
  group: 'housekeeping',
  rightModule: 'housekeeping',
  parameterSchema: objectSchema(
    { day: stringSchema(10), quorlID: idSchema },
    {
      routineGroup: stringSchema(100),
      userID: idSchema,
      routineID: idSchema,
      roomType: { enum: ['room', 'commonArea'] },
    },
  ),
  content(reader, { pdfOption, ...filters }) {
    const { texts, timezone } = reader
    const { db } = reader.server
    const { t } = texts
    const flavour = filters.routineGroup === 'ppm' ? 'ppm' : 'housekeeping'
    const quorlID = requireWorkAccess(reader, filters.quorlID, flavour, 'readAll')
    const day = requireDay(filters.day)
    planDay(db, quorlID, flavour, day)

    const wording = wordingOf(db, quorlID, flavour, texts)
    const isOptionSet = (name: string) => hasValue(pdfOption[name])
    const numberFormat = new Intl.NumberFormat(texts.locale)
    const printedDay: PrintedDay = { reader, quorlID, flavour, day, wording, numberFormat, isOptionSet }
    const dayWorks = findWorks(printedDay, filters)
    const works = workRecords(db, selectPrinted(dayWorks, isOptionSet))
    const detailsByWork = loadDetails(printedDay, works)
    const columns =
      flavour === 'ppm'
        ? machineColumns(printedDay, works)
        : roomColumns(printedDay, dayWorks, { showRoutine: !filters.routineID })

    const formatter = createFormatter(db, { people: works.map(work => work.userID) }, texts, timezone)
    const { compare } = new Intl.Collator(texts.locale)
    const worksByAssignee = Map.groupBy(works, work => Number(work.userID))
    const assigneeIDs = [...worksByAssignee.keys()].sort((a, b) => {
      // Unassigned works, whose user ID is 0, come last.
      if (!a) return 1
      if (!b) return -1
      return compare(formatter.person(a), formatter.person(b))
    })

    const title = `${t('Work list', 'housekeeping')} ${daysText(texts, day)}`
    const parts: PdfPart[] = [{ text: title, style: 'title' }]
    if (!works.length) parts.push(t('Nothing to do on this day.', 'housekeeping'))
    for (const [index, assigneeID] of assigneeIDs.entries()) {
      const assigneeWorks = worksByAssignee.get(assigneeID)!
      const name = assigneeID ? formatter.person(assigneeID) : t('Unassigned', 'housekeeping')
      const heading: ContentText = { text: `${name} (${assigneeWorks.length})`, style: 'heading' }
      if (index > 0 && isOptionSet('newPagePerUser')) heading.pageBreak = 'before'
      // The totals include works that aren't printed.
      const allWorks = dayWorks.filter(work => Number(work.userID) === assigneeID)
      parts.push(heading, createTable(columns, assigneeWorks, detailsByWork), ...totalsOf(allWorks, printedDay))
    }
    return { title, parts: inBatches(parts, 20) }
  },
}

/** Returns the works of the day that match the filters of the request, also those that are done. */
function findWorks(
  { reader, quorlID, flavour, day, wording }: PrintedDay,
  { routineGroup, userID, routineID, roomType }: ListFilters,
): WorkRow[] {
  const { db } = reader.server
  const routinesInGroup = wording.routines.filter(({ stepGroup }) => !routineGroup || stepGroup === routineGroup)
  const routineIDs = new Set(routinesInGroup.map(({ ID }) => ID))
  const unitsOfType = db.all<{ ID: number }>(
    'SELECT ID FROM workUnits WHERE quorlID = ? AND roomType = ?',
    quorlID,
    roomType ?? '',
  )
  const unitIDs = new Set(unitsOfType.map(({ ID }) => ID))

  return worksOfDay(db, quorlID, flavour, day).filter(work => {
    if (!routineIDs.has(work.routineID)) return false
    if (routineID && work.routineID !== Number(routineID)) return false
    if (roomType && !unitIDs.has(work.unitID)) return false
    if (userID && work.userID !== Number(userID)) return false
    // Closed rooms are left out, but maintenance that was missed stays on the list.
    return flavour === 'ppm' || work.status !== 'inactive'
  })
}

/** Leaves out finished and unassigned works, depending on the options of the PDF. */
function selectPrinted(works: WorkRow[], isOptionSet: PrintedDay['isOptionSet']): WorkRow[] {
  const showsDone = isOptionSet('showDone')
  const showsUnassigned = !isOptionSet('showAssignedOnly')
  return works.filter(work => (showsDone || !isFinished(work.status)) && (showsUnassigned || work.userID))
}

/** Returns the checklists and comments to print below the works, by work ID. */
function loadDetails({ reader, isOptionSet }: PrintedDay, works: WorkGroup[]): Map<number, Content[]> {
  const { server, texts, timezone } = reader
  const checklists = isOptionSet('checklists') ? checklistsBelow(server.db, works) : undefined
  const comments = isOptionSet('comments') ? commentsBelow(server.db, works, texts, timezone) : undefined
  return new Map(
    works.map(work => {
      const workID = Number(work.ID)
      return [workID, [...(checklists?.get(workID) ?? []), ...(comments?.get(workID) ?? [])]]
    }),
  )
}

/** Returns the columns of a housekeeping list. */
function roomColumns(
  printedDay: PrintedDay,
  dayWorks: WorkRow[],
  { showRoutine }: { showRoutine: boolean },
): ListColumn[] {
  const { reader, day, wording } = printedDay
  const { texts } = reader
  const { t } = texts
  const unitIDs = new Set(dayWorks.map(({ unitID }) => unitID))
  const stays = staysOn(reader.server.db, [...unitIDs], day)
  const overnightStays = Map.groupBy(
    stays.filter(({ departure }) => departure > day),
    ({ unitID }) => unitID,
  )
  const guestsIn = ({ unitID }: WorkGroup) =>
    (overnightStays.get(Number(unitID)) ?? []).map(stay => guestPhrases(stay, texts).join(', '))

  function typeOf(work: WorkGroup): string {
    const conditions = work.conditions.map(wording.condition)
    return (showRoutine ? [wording.routine(work), ...conditions] : conditions).join(', ')
  }

  return [
    { title: t('Room', 'housekeeping'), width: 'auto', cell: nameCell },
    { title: t('Type', 'housekeeping'), width: 90, cell: typeOf },
    { title: t('State', 'tasks'), width: '*', cell: wording.state },
    { title: wording.condition('checkout'), width: 'auto', cell: ({ etd }) => clockText(etd) },
    { title: wording.condition('checkin'), width: 'auto', cell: ({ eta }) => clockText(eta) },
    notesColumn(printedDay, guestsIn),
    creditsColumn(printedDay),
  ]
}

/** Returns the columns of a maintenance list. */
function machineColumns(printedDay: PrintedDay, works: WorkGroup[]): ListColumn[] {
  const { reader, wording } = printedDay
  const { t } = reader.texts
  const paths = allPathNames(reader.server.db, works.map(locationOf).filter(Boolean))
  return [
    { title: t('Name', 'housekeeping'), width: 'auto', cell: nameCell },
    {
      title: t('Type', 'housekeeping'),
      width: 90,
      cell: ({ tasks = [] }) => tasks.map(({ name }) => name).join(', '),
    },
    { title: t('State', 'tasks'), width: '*', cell: wording.state },
    { title: t('Location', 'asset'), width: '*', cell: work => paths.get(locationOf(work))?.join(' > ') ?? '' },
    notesColumn(printedDay, () => []),
    creditsColumn(printedDay),
  ]
}

/** Returns the ID of the place where a work is done: the work unit itself, or the location of the machine. */
const locationOf = ({ workUnit: { type, objID, locationID } }: WorkGroup) =>
  Number(type === 'location' ? objID : locationID)

const nameCell = ({ workUnit }: WorkGroup): TableCell => ({ text: workUnit.name, bold: true })

/** The column with the guests, the labels, and the notes of the front desk. */
function notesColumn(
  { reader, quorlID, flavour, isOptionSet }: PrintedDay,
  guestsIn: (work: WorkGroup) => string[],
): ListColumn {
  const labels = labelsOfQuorl(reader.server.db, quorlID, flavour)
  const labelNames = new Map(labels.map(({ ID, name }) => [ID, name]))

  function labelsOn({ works }: WorkGroup) {
    if (!isOptionSet('labels')) return []
    const workLabels = Object.values(works).flatMap(entry => entry.workLabels)
    return new Set(workLabels.map(({ labelID }) => labelNames.get(Number(labelID))))
  }

  return {
    title: reader.texts.t('Notes', 'housekeeping'),
    width: '*',
    cell: work => [...guestsIn(work), ...labelsOn(work), ...frontDeskNotes(work)].filter(Boolean).join('\n'),
  }
}

/** Returns the notes of the front desk about the guests who stay or arrive. */
function frontDeskNotes({ works }: WorkGroup) {
  const notes: (string | undefined)[] = []
  for (const { condition, fromUnitStatus } of Object.values(works)) {
    if (condition === 'checkout' || !fromUnitStatus) continue
    notes.push(fromUnitStatus.custom.text, fromUnitStatus.custom.guestNotes, ...fromUnitStatus.notes)
  }
  return notes
}

const creditsColumn = ({ reader, numberFormat }: PrintedDay): ListColumn => ({
  title: reader.texts.t('Credits', 'housekeeping'),
  width: 45,
  cell: ({ credits }) => ({ text: numberFormat.format(credits), alignment: 'right' }),
})

/** Creates a table with one row for each work. Its details are in another row below, across all columns. */
function createTable(columns: ListColumn[], works: WorkGroup[], detailsByWork: Map<number, Content[]>): PdfPart {
  const head = columns.map(({ title }): TableCell => ({ text: title, bold: true }))
  const body = [head]
  for (const work of works) {
    body.push(columns.map(column => column.cell(work)))
    const stack = detailsByWork.get(Number(work.ID))!
    if (stack.length) body.push([{ stack, colSpan: columns.length, margin: [12, 0, 0, 4] }])
  }
  return { table: { headerRows: 1, widths: columns.map(({ width }) => width), body }, layout: 'rows' }
}

/** Returns a line such as "Credits: 10 · Done: 5", if the user has ticked these options. */
function totalsOf(works: WorkRow[], { reader, numberFormat, isOptionSet }: PrintedDay): Content[] {
  const { texts } = reader
  const sumCredits = (summedWorks: WorkRow[]) =>
    numberFormat.format(summedWorks.reduce((sum, { credits }) => sum + credits, 0))

  const totals: string[] = []
  if (isOptionSet('creditsTotal')) {
    totals.push(texts.labelled(texts.t('Credits', 'housekeeping'), sumCredits(works)))
  }
  if (isOptionSet('creditsDone')) {
    const doneWorks = works.filter(({ status }) => isFinished(status))
    totals.push(texts.labelled(texts.t('Done', 'housekeeping'), sumCredits(doneWorks)))
  }
  return totals.length ? [{ text: totals.join(' · '), style: 'quiet' }] : []
}
