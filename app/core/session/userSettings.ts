import type { Answer, Id } from '@api/common.ts'
import type {
  SavedListSetting,
  SavedListSettingAnswer,
  SavedListSettings,
  SaveListSettingRequest,
} from '@api/account/settings.ts'
import { shallowRef } from 'vue'
import { ajax } from '../requests/ajax.ts'
import { applyCachedThenFresh } from '../requests/cachedResponse.ts'
import { loginProcess } from '../requests/loginProcess.ts'

const savedSettings = shallowRef<SavedListSettings['settings']>()
let loading: Promise<void> | undefined

const path = 'user/getUserSettings'

/** Reloads the settings. Keeps the known ones if the server doesn't respond. */
async function refresh() {
  const take = ({ settings }: SavedListSettings) => void (savedSettings.value = settings)
  await applyCachedThenFresh(ajax(path).getc<SavedListSettings>(), take, () => undefined)
}

function ready() {
  loading ??= loginProcess.then(refresh)
  return loading
}

/** The list settings that the user has saved: named sets of filters, and the display style of each list. */
export const userSettings = {
  /** Returns the user's saved settings for one list (`module`), beginning with the default one. */
  get(module: string): SavedListSetting[] {
    void ready()
    // If the app starts with a list, that list is read from the cache immediately, and its cache key depends on these
    // settings.
    const settings = savedSettings.value ?? ajax(path).getStored<SavedListSettings>()?.settings
    return settings?.[module] ?? []
  },
  ready,
  /** Reloads the settings: the user may have changed them on another device. */
  refresh,
  async setSettingsFor(setting: Omit<SaveListSettingRequest, 'quorlID'> & { quorlID?: Id | null }) {
    const request: SaveListSettingRequest = { quorlID: null, ...setting }
    // Reload the settings after an error, too, since this one may no longer exist.
    return ajax('user/saveUserSettings').change<SavedListSettingAnswer>(request).finally(refresh)
  },
  async deleteSavedSettings(settingID: Id) {
    await ajax('user/deleteUserSettings').change<Answer>({ settingID })
    await refresh()
  },
}
