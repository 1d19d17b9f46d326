import { recipientItems } from '@/core/people/recipients.ts'
import { rights } from '@/core/org/rights.ts'
import { roomLocations } from '@/core/org/trees.ts'
import { ajax } from '@/core/requests/ajax.ts'
import { hotelTimezone } from '@/core/timeZones/timeZones.ts'
import { openingParams } from '@/entries/form/formOpening.ts'
import { useEntryForm } from '@/entries/form/useEntryForm.ts'
import { hotelTemplateID } from '@/entries/form/useFormContent.ts'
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
  const recipientList = recipientItems({ user: formParams.userID ? [formParams.userID] : [] })
  const { path, hasCategory } = postFormatOf(kind)
  const { rights: modules, lock } = areaInfo(kind)
  const hasRight = (action: string, quorlID: Id) => rights.hasAccess(quorlID, modules[0]!, action)
  const readersHint = ref('')
  const tags = usedTags(path)

  /** Returns the requested audience of a post, or the default if the user may not write to selected recipients only. */
  function allowedAudience(wanted: PostAudience, quorlID: Id): PostAudience {
    const { defaultAudience } = postRules[kind]
    if (changed || hasRight('private', quorlID) || (wanted >= 0 && defaultAudience !== 2)) return wanted
    return defaultAudience
  }

  const post = useEntryForm<PostForm, WrittenPost, PostAnswer>({
    word: () => kind,
    lockedAs: kind,
    templateKind: () => kind,
    filesPath: `${path}/attachement`,
    titles: () => postKinds[kind]().formTitles,
    changed,
    empty: newPostForm(),

    fields: (values, { quorlID: { value: quorlID }, files, entry, opened }) =>
      postFields(values, {
        kind,
        quorlID,
        lock,
        mayRestrict: hasRight('private', quorlID),
        // Templates have no publication time: a post made from a template is published when it is sent.
        maySchedule: hasRight('prepare', quorlID) && !opened.editTemplateID && !opened.createTemplate,
        onlyCorrects: Boolean(changed && entry.value?.onlyCorrects),
        isNew: !changed,
        archivedOn: changed ? entry.value?.deactivateOn : undefined,
        hasFiles: files.hasVisibleFiles(),
        readersHint: readersHint.value,
        categories: hasCategory ? ideaCategories.of(quorlID).map(({ name }) => name) : [],
        usedTags: tags,
      }),

    async fillNew({ opened: { locationID, locExtra, words, text }, form, quorlID }) {
      form.fill({ recipientList })
      if (locationID) await roomLocations.ready().catch(() => undefined)
      // Posts have no location, so put it at the beginning of the title.
      const locationName = locExtra ?? (locationID && roomLocations.find(locationID)?.name)
      const title = [locationName, words].filter(Boolean).join(': ')
      // Kinds of posts that require recipients, such as handovers, are only for these by default.
      const { needsRecipients, defaultAudience } = postRules[kind]
      const audience = allowedAudience(needsRecipients ? defaultAudience : -1, quorlID.value)
      form.fill({ public: audience })
      return form.fill({ ...(title && { title }), ...(text && { text }) })
    },

    read: (ID, background) =>
      ajax(`${path}.json/${ID}`, { quiet: true, params: background ? { background } : {} }).get<PostAnswer>(),
    stored: ID => ajax(`${path}.json/${ID}`).getStored<PostAnswer>(),
    entryIn({ [kind]: entry, attachements = [], currentUserRights: may }) {
      return {
        entry: { ...entry!, onlyCorrects: may?.close === false },
        files: { ...entry!, attachements },
        savedTime: entry!.lastChange,
      }
    },
    async valuesOf(entry, { as, options }, { quorlID }) {
      if (hasCategory) await ideaCategories.readyWith(entry.categoryID).catch(() => undefined)
      const formValues: PostForm = {
        ...fromPost(entry, ideaCategories.nameOf(entry.categoryID)),
        ...(as === 'draft' ? {} : archiveDateFromTemplate(options)),
        ...options.tmFields,
      }
      const isLate =
        !changed && formValues.publishTime === 'datetime' && Number(formValues.createTime) * 1000 <= Date.now()
      // The template may come from another hotel.
      const targetQuorlID = as === 'template' ? quorlID.value : entry.quorlID
      const isOffered =
        as !== 'template' || ideaCategories.of(targetQuorlID).some(({ name }) => name === formValues.categoryName)
      return {
        ...formValues,
        ...(!isOffered && { categoryName: null }),
        public: allowedAudience(formValues.public, targetQuorlID),
        ...(isLate && { publishTime: 'now', createTime: newPostForm().createTime }),
        // The preselected recipient replaces those of a template, but not those of a draft.
        ...(recipientList.length && as === 'template' && { recipientList }),
      }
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
      const { public: audience, publishTime, createTime, notifies, tellsChange } = values
      return {
        deactivate,
        deactivateOn,
        deactivateActivity,
        deactivateTime,
        ...(role === 'draft'
          ? { tmFields: { public: audience, publishTime, createTime, notifies, tellsChange } }
          : { tmFields: { public: audience, notifies }, ...templateArchiveDate(values) }),
      }
    },
  })

  const { form, quorlID } = post
  // If the server rejects the post, reload the categories: the selected one may have been renamed.
  if (hasCategory) watch(form.refusal, refusal => refusal && void ideaCategories.refresh())
  useReadersHint(path, readersHint, () => isRestricted(form.values.public) && { quorlID: quorlID.value })
  return { ...post, kind }
}

export type PostFormApi = ReturnType<typeof usePostForm>
