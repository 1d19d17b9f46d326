import { events } from '@/core/events.ts'
import { ajax } from '@/core/requests/ajax.ts'
import { isGoneFor } from '@/core/requests/refusal.ts'
import { membership } from '@/core/people/membership.ts'
import { localStorageCache } from '@/core/store/localStorageCache.ts'
import type { Answer, Id } from '@api/common.ts'
import { areas } from '@api/house/entryTypes.ts'
import {
  kindsOfWord,
  templateKinds,
  type EditTemplateRequest,
  type RecentTemplatesAnswer,
  type SentDraft,
  type TemplateAnswer,
  type TemplateListAnswer,
  type TemplateListRequest,
  type TemplateWord,
} from '@api/entries/templates.ts'

const device = () => localStorageCache(String(ajax.getUID()))
const foundKey = (type: TemplateWord, quorlID: Id) => `hasTemplates/${type}/${quorlID}`

/** What new entries begin with, and what people have begun to write. */
export const templates = {
  /** Whether this quorl offers templates of the kind; without one, whether any of the person's does. */
  templatesEnabled(type: TemplateWord, quorlID?: Id): boolean {
    const has = (product: string, id: Id) => membership.hasProduct(product, id)
    const isOn = (id: Id) =>
      kindsOfWord(type).some(kind => {
        const { area, product } = templateKinds[kind]
        return has(areas[area].templates, id) && has(product, id)
      })
    return quorlID ? isOn(quorlID) : membership.getSortedQuorls().some(({ ID }) => isOn(ID))
  },
  /** Whether anybody has made one, as this device knows it from last time: a form keeps their place until they come. */
  wereFound: (type: TemplateWord, quorlID: Id) => device().getItem<boolean>(foundKey(type, quorlID)) ?? true,
  noteFound: (type: TemplateWord, quorlID: Id, isAny: boolean) => device().setItem(foundKey(type, quorlID), isAny),
  /** Its module in the table of rights. */
  rightsModule: (type: TemplateWord) => templateKinds[kindsOfWord(type)[0]!].rights,

  fetchTemplates: (type: TemplateWord, request: TemplateListRequest) =>
    ajax(`templates/${type}.json`).post<TemplateListAnswer>(request),
  fetchRecentTemplates: (type: TemplateWord, quorlID: Id) =>
    ajax(`templates/recentlyUsed.json?type=${type}&quorlID=${quorlID}`).get<RecentTemplatesAnswer>(),
  getTemplateByID: (ID: Id) => ajax(`templates/get.json?templateID=${ID}`).get<TemplateAnswer>(),
  /** Makes a template or draft of a hidden entry, or writes over one. */
  editTemplate: (type: TemplateWord, record: EditTemplateRequest) =>
    ajax(`templates/editTemplate_${type}`, { quiet: record.isDraft }).change<TemplateAnswer>(record),

  /** What another device has gone on with since its `draftVersion` stays. */
  async deleteDraft({ draftID, draftVersion, draftKey }: SentDraft) {
    try {
      await ajax('templates/deleteDraft').change<Answer>({ templateID: draftID, draftVersion, draftKey })
    } catch (failure) {
      // Another device was faster.
      if (!isGoneFor(failure)) throw failure
    } finally {
      events.emit('draftChange')
    }
  },
  deleteTemplate: (type: TemplateWord, ID: Id) =>
    ajax(`templates/deleteTemplate_${type}`).change<Answer>({ templateID: ID }),
}
