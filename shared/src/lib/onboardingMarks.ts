import { reactive } from 'vue'
import { commaItems, setToCsv } from '@shared/utils/commaList'
import { quietly } from '@shared/utils/quietly'

/** Stores which explanations the users of this computer have put away. */
const STORAGE_KEY = 'yvo_onboarding_seen'

const seen = reactive(new Set(commaItems(quietly(() => localStorage.getItem(STORAGE_KEY)))))

export const isOnboardingSeen = (key: string): boolean => seen.has(key)

export function markOnboardingSeen(key: string): void {
  seen.add(key)
  quietly(() => localStorage.setItem(STORAGE_KEY, setToCsv(seen)))
}
