import { events } from '@/core/events.ts'
import { ajax } from '@/core/requests/ajax.ts'
import { isNotAccessible } from '@/core/requests/errors.ts'
import { membership } from '@/core/people/membership.ts'
import { localStorageCache } from '@/core/store/localStorageCache.ts'
import type { Answer, Id } from '@api/common.ts'
import { areas } from '@api/org/entryTypes.ts'
import type { TemplateKind } from '@api/org/trees.ts'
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

/** Whether a hotel has the products for these entries and for their templates. */
function hasTemplatesOf(kind: TemplateKind, quorlID: Id): boolean {
  const { area, product } = templateKinds[kind]
  return membership.hasProduct(areas[area].templates, quorlID) && membership.hasProduct(product, quorlID)
}

/** Requests for templates and drafts. */
export const templates = {
  /** Whether the hotel offers templates of this kind. Without `quorlID`, whether any of the user's hotels does. */
  templatesEnabled(type: TemplateWord, quorlID?: Id): boolean {
    const kinds = kindsOfWord(type)
    if (quorlID) return kinds.some(kind => hasTemplatesOf(kind, quorlID))
    return membership.getSortedQuorls().some(({ ID }) => kinds.some(kind => hasTemplatesOf(kind, ID)))
  },
  /**
   * Whether the hotel had templates when the form was last opened on this device. If so, the form reserves space for
   * them.
   */
  hadTemplates: (type: TemplateWord, quorlID: Id) => device().getItem<boolean>(foundKey(type, quorlID)) ?? true,
  rememberFound: (type: TemplateWord, quorlID: Id, isAny: boolean) => device().setItem(foundKey(type, quorlID), isAny),
  /** The module whose permissions apply to templates of this type. */
  rightsModule: (type: TemplateWord) => templateKinds[kindsOfWord(type)[0]!].rights,

  fetchTemplates: (type: TemplateWord, request: TemplateListRequest) =>
    ajax(`templates/${type}.json`).post<TemplateListAnswer>(request),
  fetchRecentTemplates: (type: TemplateWord, quorlID: Id) =>
    ajax(`templates/recentlyUsed.json?type=${type}&quorlID=${quorlID}`).get<RecentTemplatesAnswer>(),
  getTemplateByID: (ID: Id) => ajax(`templates/get.json?templateID=${ID}`).get<TemplateAnswer>(),
  /** Creates or overwrites a template or draft, whose content is a hidden entry. */
  editTemplate: (type: TemplateWord, record: EditTemplateRequest) =>
    ajax(`templates/editTemplate_${type}`, { quiet: record.isDraft }).change<TemplateAnswer>(record),

  /** Deletes a draft, unless it was changed on another device since `draftVersion`. */
  async deleteDraft({ draftID, draftVersion, draftKey }: SentDraft) {
    try {
      await ajax('templates/deleteDraft').change<Answer>({ templateID: draftID, draftVersion, draftKey })
    } catch (failure) {
      // Ignore the error if the draft was already deleted on another device.
      if (!isNotAccessible(failure)) throw failure
    } finally {
      events.emit('draftChange')
    }
  },
  deleteTemplate: (type: TemplateWord, ID: Id) =>
    ajax(`templates/deleteTemplate_${type}`).change<Answer>({ templateID: ID }),
}
