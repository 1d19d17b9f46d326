import { lang } from '@/i18n/lang.ts'
import type { PdfModule, PdfOptions } from '@api/entries/pdf.ts'

/** The parts of a PDF that can be left out, by their names in settings and requests. */
const partTexts = {
  description: () => lang.t('Description', 'pdf'),
  text: () => lang.t('Description', 'pdf'),
  checklist: () => lang.t('Checklist', 'pdf'),
  checklistDetails: () => lang.t('Checklist details', 'pdf'),
  attachements: () => lang.t('Attachments', 'attachments'),
  comments: () => lang.t('Comments', 'comments'),
  labels: () => lang.t('Labels', 'housekeeping'),
  showAssignedOnly: () => lang.t('Only assigned work', 'housekeeping'),
  showDone: () => lang.t('Include finished work', 'housekeeping'),
  newPagePerUser: () => lang.t('One page per person', 'housekeeping'),
  creditsTotal: () => lang.t('Total credits', 'housekeeping'),
  creditsDone: () => lang.t('Credits for finished work', 'housekeeping'),
  checklists: () => lang.t('Checklists', 'checklist'),
}

export type PrintedPart = keyof typeof partTexts

/** How one kind of content, such as tasks or news, is printed. */
interface PdfKind {
  /** The module whose PDF settings apply. Each hotel can change them. */
  module: PdfModule
  /** Points by which the font is larger than the hotel's base size. */
  extraPoints: number
  parts: PrintedPart[]
  /** Labels that differ from the default ones. */
  names?: Partial<typeof partTexts>
  /** Default print options, unless the hotel has its own. */
  options?: PdfOptions
  /** Whether header and footer texts are sent as arrays instead of objects with positions. */
  sendsArrays?: true
}

const kinds = {
  news: { module: 'news', extraPoints: 2, parts: ['attachements', 'comments'] },
  handover: {
    module: 'handover',
    extraPoints: 2,
    parts: ['checklist', 'checklistDetails', 'attachements', 'comments'],
  },
  idea: { module: 'ideas', extraPoints: 0, parts: ['attachements', 'comments'] },
  article: {
    module: 'handbook',
    extraPoints: 4,
    parts: ['description', 'attachements'],
    names: { description: () => lang.t('Category', 'tasks') },
    options: { description: true, version: true },
  },
  appointment: {
    module: 'calendar',
    extraPoints: 2,
    parts: ['text', 'comments'],
    options: { text: true, comments: true },
    sendsArrays: true,
  },
  task: {
    module: 'tasks',
    extraPoints: 2,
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
    extraPoints: 0,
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
  minibar: { module: 'housekeeping', extraPoints: 4, parts: [] },
  workDays: { module: 'housekeeping', extraPoints: 0, parts: [] },
  figures: { module: 'housekeeping', extraPoints: 0, parts: [] },
  checklistStatistic: { module: 'housekeeping', extraPoints: 4, parts: [], options: { version: true } },
} satisfies Record<string, PdfKind>

export type PrintedKind = keyof typeof kinds

export const pdfKind = (kind: PrintedKind): PdfKind => kinds[kind]

export const partChoices = ({ parts, names }: PdfKind) =>
  parts.map(key => ({ key, label: (names?.[key] ?? partTexts[key])() }))
