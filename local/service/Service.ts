import { DeviceCodes } from './auth/DeviceCodes'
import { OneTimeCodes } from './auth/OneTimeCodes'
import { Tokens } from './auth/Tokens'
import { Clock } from './clock'
import type { Feedback } from './feedback/feedbackEndpoints'
import { TelegramLinks } from './identity/TelegramLinks'
import { People } from './people'
import type { ServiceScenario } from './scenario'

/** What one run of the service knows; every endpoint works on it. */
export class Service {
  readonly clock = new Clock()
  readonly people: People
  readonly tokens: Tokens
  readonly deviceCodes = new DeviceCodes(this.clock)
  readonly signInCodes = new OneTimeCodes(this.clock)
  readonly telegramLinks = new TelegramLinks(this.clock)
  /** What users wrote to the team, the oldest first. */
  readonly feedback: Feedback[] = []
  /** The oldest desktop client that is still served, and where a newer one is found. */
  readonly release = { min_version: '1.0.0', download_url: 'https://zelvora.example/desktop' }

  constructor(scenario: ServiceScenario, tokenKey: Buffer) {
    this.people = new People(scenario.people, this.clock)
    this.tokens = new Tokens(tokenKey, this.clock)
  }
}
