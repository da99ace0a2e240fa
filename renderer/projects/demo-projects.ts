// The projects that the demo data creates.
const DEMO_PROJECT_IDS: readonly string[] = [
  'web-platform',
  'mobile-app',
  'infra',
  'personal',
  'security',
  'data-platform',
  'support',
  'knowledge-base',
  'homelab',
  'client-shop',
]

export function hasDemoCorpus(projectIds: Iterable<string>): boolean {
  return [...projectIds].some(id => DEMO_PROJECT_IDS.includes(id))
}
