import { recipientItems } from '@/core/people/recipients.ts'
import { rights } from '@/core/org/rights.ts'
import { roomLocations } from '@/core/org/trees.ts'
import { ajax } from '@/core/requests/ajax.ts'
import { hotelTimezone } from '@/core/timeZones/timeZones.ts'
import { openingParams, type FormOpening } from '@/entries/form/formOpening.ts'
import { useEntryForm } from '@/entries/form/useEntryForm.ts'
import { hotelTemplateID } from '@/entries/form/useFormTemplate.ts'
import { useReadersHint } from '@/ui/people/useReadersHint.ts'
import type { Id } from '@api/common.ts'
import { areaInfo } from '@api/org/entryTypes.ts'
import {
  postRules,
  postFormatOf,
  type PostAnswer,
  type PostAudience,
  type PostKind,
  type PostRecord,
} from '@api/posts/posts.ts'
import { ref, watch } from 'vue'
import { editUrl } from '../formUrls.ts'
import { ideaCategories } from '../ideaCategories.ts'
import { postKinds } from '../postKinds.ts'
import { postFields, type FieldContext } from './postFields.ts'
import { isRestricted, newPostForm, unusedFields, type PostForm } from './postForm.ts'
import { archiveDateFromTemplate, fromPost, savePath, templateArchiveDate, toRequest } from './postRequest.ts'
import { usedTags } from '@/entries/usedTags.ts'

/** A post, and whether the user may only correct it. */
type WrittenPost = PostRecord & Pick<FieldContext, 'onlyCorrects'>

/** Form that creates and edits news, handovers and ideas. */
export function usePostForm(kind: PostKind) {
  const formParams = openingParams()
  const changed: Id | undefined = formParams.id ?? formParams[`${kind}ID`]
  /** The preselected recipient, if the form was opened to write to a certain user. */
  const preselected = recipientItems({ user: formParams.userID ? [formParams.userID] : [] })
  const { path, hasCategory } = postFormatOf(kind)
  const readersHint = ref('')
  const tags = usedTags(path)

  const post = useEntryForm<PostForm, WrittenPost, PostAnswer>({
    word: () => kind,
    lockedAs: kind,
    templateKind: () => kind,
    filesPath: `${path}/attachement`,
    titles: () => postKinds[kind]().formTitles,
    changed,
    empty: newPostForm(),

    fields: (values, { quorlID: { value: quorlID }, files, entry, opened }) => {
      // Templates have no publication time: a post made from a template is published when it is sent.
      const isTemplate = Boolean(opened.editTemplateID || opened.createTemplate)
      return postFields(values, {
        kind,
        quorlID,
        lock: areaInfo(kind).lock,
        mayRestrict: hasRight(kind, 'private', quorlID),
        maySchedule: hasRight(kind, 'prepare', quorlID) && !isTemplate,
        onlyCorrects: Boolean(changed && entry.value?.onlyCorrects),
        isNew: !changed,
        archivedOn: changed ? entry.value?.deactivateOn : undefined,
        hasFiles: files.hasVisibleFiles(),
        readersHint: readersHint.value,
        categories: hasCategory ? ideaCategories.of(quorlID).map(({ name }) => name) : [],
        usedTags: tags,
      })
    },

    async fillNew({ opened, form, quorlID }) {
      form.fill({ recipientList: preselected })
      if (opened.locationID) await roomLocations.ready().catch(() => undefined)
      const title = initialTitle(opened)
      form.fill({ public: initialAudience(kind, quorlID.value) })

      const content: Partial<PostForm> = {}
      if (title) content.title = title
      if (opened.text) content.text = opened.text
      return form.fill(content)
    },

    read: (ID, background) =>
      ajax(`${path}.json/${ID}`, { quiet: true, params: background ? { background } : {} }).get<PostAnswer>(),
    stored: ID => ajax(`${path}.json/${ID}`).getStored<PostAnswer>(),
    entryIn({ [kind]: post, attachements = [], currentUserRights }) {
      return {
        entry: { ...post!, onlyCorrects: currentUserRights?.close === false },
        files: { ...post!, attachements },
        savedTime: post!.lastChange,
      }
    },
    async valuesOf(entry, { source, options }, { quorlID }) {
      if (hasCategory) await ideaCategories.readyWith(entry.categoryID).catch(() => undefined)
      // A template's archive date depends on the day of use. Drafts have a fixed one.
      const values: PostForm = {
        ...fromPost(entry, ideaCategories.nameOf(entry.categoryID)),
        ...(source === 'draft' ? {} : archiveDateFromTemplate(options)),
        ...options.tmFields,
      }
      if (!changed && isPublicationDue(values)) {
        values.publishTime = 'now'
        values.createTime = newPostForm().createTime
      }
      if (source !== 'template') return values
      // The template may come from another hotel.
      if (!changed) values.public = allowedAudience(kind, values.public, quorlID.value)
      const isCategoryOffered = ideaCategories.of(quorlID.value).some(({ name }) => name === values.categoryName)
      if (!isCategoryOffered) values.categoryName = null
      // The preselected recipient replaces those of a template, but not those of a draft.
      if (preselected.length) values.recipientList = preselected
      return values
    },

    topics: () => [
      { leads: ['public'], rest: ['recipientList', 'additionalReaders'] },
      { leads: ['publishTime', 'createTime'] },
      { leads: ['deactivate', 'deactivateOn', 'deactivateActivity', 'deactivateDays', 'deactivateHours'] },
    ],
    derivedValues: unusedFields,
    editUrl: ({ ID }) => editUrl(kind, ID),
    request: (values, saving) => ({
      path: savePath(kind, saving.changed),
      body: toRequest(values, {
        ...saving,
        kind,
        templateID: saving.templateID ?? hotelTemplateID(kind, saving.quorlID),
        isCopy: Boolean(changed),
        timezone: hotelTimezone(),
      }),
    }),
    options(values, role, { deactivate, deactivateOn, deactivateActivity, deactivateTime }) {
      const archiving = { deactivate, deactivateOn, deactivateActivity, deactivateTime }
      const { public: audience, publishTime, createTime, notifies, tellsChange } = values
      if (role === 'draft') {
        return { ...archiving, tmFields: { public: audience, publishTime, createTime, notifies, tellsChange } }
      }
      return { ...archiving, tmFields: { public: audience, notifies }, ...templateArchiveDate(values) }
    },
  })

  const { form, quorlID } = post
  if (hasCategory) {
    // If the server rejects the post, reload the categories: the selected one may have been renamed.
    watch(form.refusal, refusal => {
      if (refusal) void ideaCategories.refresh()
    })
  }
  useReadersHint(path, readersHint, () => isRestricted(form.values.public) && { quorlID: quorlID.value })
  return { ...post, kind }
}

/** Whether the user has a right for this kind of post in a hotel. */
const hasRight = (kind: PostKind, action: string, quorlID: Id) =>
  rights.hasAccess(quorlID, areaInfo(kind).rights[0]!, action)

/** Returns the requested audience of a new post, or the default if the user may not write to selected recipients only. */
function allowedAudience(kind: PostKind, requested: PostAudience, quorlID: Id): PostAudience {
  if (hasRight(kind, 'private', quorlID)) return requested
  const { defaultAudience } = postRules[kind]
  const isOnlyForEverybody = defaultAudience === 2
  const isUndecided = requested < 0
  return isOnlyForEverybody || isUndecided ? defaultAudience : requested
}

function initialAudience(kind: PostKind, quorlID: Id): PostAudience {
  // Kinds of posts that require recipients, such as handovers, are only for these by default.
  const { needsRecipients, defaultAudience } = postRules[kind]
  return allowedAudience(kind, needsRecipients ? defaultAudience : -1, quorlID)
}

/** Returns the title from the page that opened the form. Posts have no location, so the title begins with it. */
function initialTitle({ locationID, locExtra, words }: FormOpening): string {
  const locationName = locExtra ?? (locationID && roomLocations.find(locationID)?.name)
  return [locationName, words].filter(Boolean).join(': ')
}

/** Whether the post was to be published at a time that has already passed. */
const isPublicationDue = ({ publishTime, createTime }: PostForm) =>
  publishTime === 'datetime' && Number(createTime) * 1000 <= Date.now()

export type PostFormApi = ReturnType<typeof usePostForm>
