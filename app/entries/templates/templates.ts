import { accepted } from '@/core/accepted.ts'
import { ajax } from '@/core/ajax.ts'
import { events } from '@/core/events.ts'
import { user } from '@/core/user.ts'
import type { Answer, Id } from '@api/common.ts'
import { areas } from '@api/entryTypes.ts'
import type {
  DraftRecord,
  EditTemplateRequest,
  RecentTemplatesAnswer,
  TemplateAnswer,
  TemplateListAnswer,
  TemplateListRequest,
  TemplateWord,
} from '@api/templates.ts'

const tasks = { template: 'tmTemplates', rights: 'tmTemplate' }

/** By which products a quorl has the templates of a kind: those of the kind itself, and that for its templates. */
const kinds: Record<TemplateWord, { products: string[]; template: string; rights: string }> = {
  handover: { products: [areas.handover.module], template: 'handoverTemplates', rights: 'handoverTemplate' },
  news: { products: [areas.news.module], template: 'newsTemplates', rights: 'newsTemplate' },
  idea: { products: [areas.idea.module], template: 'ideaTemplates', rights: 'ideaTemplate' },
  article: { products: [areas.article.module], template: 'articleTemplates', rights: 'articleTemplate' },
  calendar: { products: [areas.calendar.module], template: 'calendarTemplates', rights: 'calendarTemplate' },
  task: { products: [areas.task.module], ...tasks },
  walk: { products: ['walkthroughs'], ...tasks },
  inspection: { products: ['inspections'], ...tasks },
  tm: { products: [areas.task.module, 'walkthroughs', 'inspections'], ...tasks },
}

/** What new entries begin with, and what people have begun to write. */
export const templates = {
  /** Whether this quorl offers templates of the kind; without one, whether any of the person's does. */
  templatesEnabled(type: TemplateWord, quorlID?: Id): boolean {
    const { products, template } = kinds[type]
    const has = (product: string, id: Id) => user.hasProduct(product, id)
    const isOn = (id: Id) => has(template, id) && products.some(product => has(product, id))
    return quorlID ? isOn(quorlID) : user.getSortedQuorls().some(({ ID }) => isOn(ID))
  },
  /** Its module in the table of rights. */
  rightsModule: (type: TemplateWord) => kinds[type].rights,

  fetchTemplates: (type: TemplateWord, request: TemplateListRequest) =>
    accepted(ajax(`templates/${type}.json`).post<TemplateListAnswer>(request)),
  fetchRecentTemplates: (type: TemplateWord, quorlID: Id) =>
    accepted(ajax(`templates/recentlyUsed.json?type=${type}&quorlID=${quorlID}`).get<RecentTemplatesAnswer>()),
  getTemplateByID: (ID: Id) => accepted(ajax(`templates/get.json?templateID=${ID}`).get<TemplateAnswer>()),
  /** Makes a template or draft of a hidden entry, or writes over one. */
  editTemplate: (type: TemplateWord, record: EditTemplateRequest) =>
    accepted(ajax(`templates/editTemplate_${type}`).post<TemplateAnswer>(record)),

  async deleteDraft({ ID }: Pick<DraftRecord, 'ID'>) {
    await accepted(ajax('templates/deleteDraft').post<Answer>({ templateID: ID }))
    events.emit('draftChange')
  },
  deleteTemplate: (type: TemplateWord, ID: Id) =>
    accepted(ajax(`templates/deleteTemplate_${type}`).post<Answer>({ templateID: ID })),
}
