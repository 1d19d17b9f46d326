import { lang } from '@/i18n/lang.ts'
import type { PdfModule, PdfOptions } from '@api/entries/pdf.ts'

/** What can be left out on paper, as the settings and the requests name it. */
const partTexts = {
  description: () => lang.t('Description', 'pdf'),
  text: () => lang.t('Description', 'pdf'),
  checklist: () => lang.t('Checklist', 'pdf'),
  checklistDetails: () => lang.t('Checklist details', 'pdf'),
  attachements: () => lang.t('Attachments', 'attachments'),
  comments: () => lang.t('Comments', 'comments'),
  labels: () => lang.t('Labels', 'housekeeping'),
  showAssignedOnly: () => lang.t('Only assigned work', 'housekeeping'),
  showDone: () => lang.t('Finished work, too', 'housekeeping'),
  newPagePerUser: () => lang.t('A page for each person', 'housekeeping'),
  creditsTotal: () => lang.t('Total credits', 'housekeeping'),
  creditsDone: () => lang.t('Credits for finished work', 'housekeeping'),
  checklists: () => lang.t('Checklists', 'checklist'),
}

export type PrintedPart = keyof typeof partTexts

/** How one kind of thing is printed. */
interface PdfKind {
  /** The hotel's settings for it. */
  module: PdfModule
  /** In so many points more than the hotel's base size. */
  larger: number
  parts: PrintedPart[]
  /** What those are called that are something else here. */
  names?: Partial<typeof partTexts>
  /** What holds until the settings say otherwise. */
  options?: PdfOptions
  /** It sends the texts around a page in their order, without their places. */
  listsEdges?: true
}

const kinds = {
  news: { module: 'news', larger: 2, parts: ['attachements', 'comments'] },
  handover: { module: 'handover', larger: 2, parts: ['checklist', 'checklistDetails', 'attachements', 'comments'] },
  idea: { module: 'ideas', larger: 0, parts: ['attachements', 'comments'] },
  article: {
    module: 'handbook',
    larger: 4,
    parts: ['description', 'attachements'],
    names: { description: () => lang.t('Category', 'tasks') },
    options: { description: true, version: true },
  },
  appointment: {
    module: 'calendar',
    larger: 2,
    parts: ['text', 'comments'],
    options: { text: true, comments: true },
    listsEdges: true,
  },
  task: {
    module: 'tasks',
    larger: 2,
    parts: ['description', 'checklist', 'checklistDetails'],
    options: {
      type: 'list',
      tableCol: true,
      description: true,
      checklist: true,
      checklistDetails: true,
      table: { priority: true, deadline: true, type: true, title: true, location: true, attachements: true },
    },
  },
  works: {
    module: 'housekeeping',
    larger: 0,
    parts: [
      'labels',
      'checklists',
      'comments',
      'showAssignedOnly',
      'showDone',
      'newPagePerUser',
      'creditsTotal',
      'creditsDone',
    ],
    options: { showAssignedOnly: true, newPagePerUser: true, creditsTotal: true, creditsDone: true },
  },
  minibar: { module: 'housekeeping', larger: 4, parts: [] },
  workDays: { module: 'housekeeping', larger: 0, parts: [] },
  figures: { module: 'housekeeping', larger: 0, parts: [] },
  checklistStatistic: { module: 'housekeeping', larger: 4, parts: [], options: { version: true } },
} satisfies Record<string, PdfKind>

export type PrintedKind = keyof typeof kinds

export const pdfKind = (kind: PrintedKind): PdfKind => kinds[kind]

export const partChoices = ({ parts, names }: PdfKind) =>
  parts.map(key => ({ key, label: (names?.[key] ?? partTexts[key])() }))
