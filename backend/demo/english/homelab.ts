/*
 * Gives the English wording of a demo project about a home server that keeps the family photos.
 * The object is built once on import, and the calls to diagram and callout put their results into
 * the HTML at that moment. diagram gets only the name network and a number; the texts of the boxes
 * stand in an item of their own. One item carries a whole shell script as text, and one has both a
 * checklist and a body.
 */
import { callout, diagram } from '../blocks'
import type { DemoWords } from '../demo-project'

/**
 * In the script $copies and $(date +%F) stay as they are, since only a dollar sign with a brace
 * starts a substitution in a template string; a shell variable in braces would need a backslash
 * before it. The order of its steps matters: the copy grows under a .part name, is renamed when
 * complete, and only then does latest point to it, so a run that breaks off leaves latest on the
 * previous copy. Names like 2026-03-05 sort by age as text, and head -n -30 passes on all but the
 * last 30: of 33 folders the three oldest go.
 */
export const english: DemoWords = {
  name: 'Home server',
  goal: 'The family photos outlive any phone',
  labels: ['Photos', 'Network', 'Hardware'],
  folders: ['Set-up'],
  items: [
    {
      title: 'What all this is for',
      html: `
        <p>Last summer a phone drowned, and Timofey’s first steps with it. Eleven seconds of film, taken on the run. The rest turned up in the cloud, those eleven seconds didn’t.</p>
        <p>Now there’s a simple rule: <strong>three copies, two places, one outside the house</strong>.</p>
        <ul>
          <li><p>The phone, as long as there’s room on it.</p></li>
          <li><p>A small server in the wardrobe, every night.</p></li>
          <li><p>A disk at my parents’, exchanged on holidays. So we see each other more often, too.</p></li>
        </ul>
        ${diagram('network', 280)}`,
    },
    {
      title: 'The network at home',
      boxes: {
        phones: 'Phones',
        tv: 'Television',
        laptop: 'Laptops',
        router: 'Router',
        server: 'Server in\nthe wardrobe',
        parents: 'Disk at\nmy parents’',
      },
    },
    {
      title: 'The nightly copy of the photos',
      text: `
#!/usr/bin/env bash
# Every night at 03:10. Files that didn't change aren't copied again,
# so a month of copies takes little more room than one.
set -euo pipefail

photos=/srv/photos
copies=/mnt/backup/photos
today=$(date +%F)

# No disk there: writing to an empty folder is worse than not writing at all.
mountpoint -q /mnt/backup || { echo 'The disk is not connected' >&2; exit 1; }

rsync -a --link-dest="$copies/latest" "$photos/" "$copies/$today.part/"
mv "$copies/$today.part" "$copies/$today"
ln -sfn "$today" "$copies/latest"

# The last 30 days stay.
find "$copies" -maxdepth 1 -type d -name '20*' | sort | head -n -30 | xargs -r rm -rf
`,
    },
    {
      title: 'If I’m out and the internet is gone',
      html: `
        <p>For everybody at home. Nothing can break as long as you follow this page.</p>
        <ol>
          <li><p>The white box in the hall. If its light is green, it isn’t the box: wait ten minutes.</p></li>
          <li><p>If it’s red, pull the plug, count to twenty, put it back.</p></li>
          <li><p>The box will think for three minutes. That’s normal.</p></li>
          <li><p>If that doesn’t help, the provider’s number is stuck to its side. The contract is in Vera’s name.</p></li>
        </ol>
        ${callout('warning', '<p>Don’t switch off the grey box in the wardrobe. The photos are in it.</p>')}`,
    },
    {
      title: 'Sort the photos of 2019',
      checklist: [
        '+ January to March',
        '+ April to June',
        'July to September, that’s the sea',
        'October to December',
      ],
      html: `<p>Of sunsets that look the same keep two at most.</p>`,
    },
    {
      title: 'Check that the copy opens',
      html: `<p>Take any picture from a copy that is a month old and open it on another computer. How the copy is made: [[backup]].</p>`,
    },
    {
      title: 'Take the disk to my parents',
      html: `<p>Bring the old one back, put a label on the new one. Dad keeps it in a biscuit tin; there’s no safer place in the flat.</p>`,
    },
    {
      title: 'The Wi-Fi doesn’t reach the balcony',
      html: `<p>Before buying a second access point, move the router from the floor to the top of the wardrobe.</p>`,
    },
    {
      title: 'A quiet fan for the server',
      html: `<p>The dog sleeps in the hall again.</p>`,
    },
  ],
}
