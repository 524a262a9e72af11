/** The look of the printed storyboard. Each page is a sheet of its own: what does not fit is cut, never passed on. */
export const STYLES = `
@page { size: A4 landscape; margin: 0; }
@page cover { background: #121212; }
* { box-sizing: border-box; margin: 0; }
body { color: #1b1b1b; font: 7pt/1.3 'Helvetica Neue', Helvetica, Arial, sans-serif; print-color-adjust: exact; }
.page { position: relative; display: flex; flex-direction: column; gap: 3mm; width: 297mm; height: 210mm; padding: 10mm 12mm; overflow: hidden; break-after: page; overflow-wrap: anywhere; }
.page:last-child { break-after: auto; }

.cover { page: cover; align-items: center; justify-content: center; gap: 7mm; background: #121212; color: #f2f2f2; text-align: center; }
.mark { color: #9a9a9a; font-size: 10pt; letter-spacing: 0.3em; text-indent: 0.3em; }
h1 { max-width: 230mm; font-size: 38pt; font-weight: 700; line-height: 1.1; letter-spacing: 0.04em; text-transform: uppercase; text-wrap: balance; }
h1.long { font-size: 24pt; }
.cover .subtitle { font-size: 14pt; color: #cfcfcf; }
.cover .about { max-width: 170mm; color: #b5b5b5; font-size: 10pt; font-style: italic; line-height: 1.5; text-wrap: balance; -webkit-line-clamp: 9; }
.figures { display: flex; gap: 22mm; margin-top: 4mm; }
.figures b { display: block; font-size: 22pt; font-weight: 600; line-height: 1.2; }
.figures span { color: #9a9a9a; font-size: 7pt; letter-spacing: 0.1em; }
.date { color: #9a9a9a; font-size: 8pt; }
.notice { max-width: 180mm; padding: 4mm 6mm; border: 0.2mm solid #4a4a4a; border-radius: 1.5mm; color: #b5b5b5; font-size: 7pt; line-height: 1.5; }
.notice h2 { margin-bottom: 1.5mm; color: #f2f2f2; font-size: 7.5pt; letter-spacing: 0.08em; }
.notice code { display: block; margin-top: 2.5mm; padding-top: 2.5mm; border-top: 0.1mm solid #4a4a4a; font: 6pt/1.5 Menlo, Consolas, 'DejaVu Sans Mono', monospace; white-space: pre-wrap; }
.about, .words > * { display: -webkit-box; overflow: hidden; -webkit-box-orient: vertical; }

.watermark { position: absolute; inset: 0; display: grid; place-content: center; color: rgb(255 68 68 / 10%); font-weight: 900; letter-spacing: 0.11em; text-transform: uppercase; white-space: nowrap; rotate: -32deg; }
.head { display: flex; justify-content: space-between; gap: 10mm; padding-bottom: 2mm; border-bottom: 0.2mm solid #1b1b1b; font-size: 8pt; white-space: nowrap; }
.head b { overflow: hidden; text-overflow: ellipsis; letter-spacing: 0.05em; text-transform: uppercase; }
.foot { color: #6f6f6f; font-size: 6pt; letter-spacing: 0.08em; text-align: center; text-transform: uppercase; white-space: nowrap; }

.grid { display: grid; flex: 1; grid-template: repeat(2, minmax(0, 1fr)) / repeat(2, minmax(0, 1fr)); gap: 6mm; min-height: 0; }
.portrait { grid-template: minmax(0, 1fr) / repeat(4, minmax(0, 1fr)); }
.card { display: flex; flex-direction: column; min-width: 0; min-height: 0; border: 0.2mm solid #c4c4c4; border-radius: 1.2mm; background: #fff; overflow: hidden; }
.frame { position: relative; display: grid; flex: none; grid-template: minmax(0, 1fr) / minmax(0, 1fr); place-items: center; height: 62%; background: #0e0e0e; }
.picture { display: grid; place-content: center; height: 100%; max-width: 100%; aspect-ratio: var(--aspect); color: #7d7d7d; object-fit: cover; letter-spacing: 0.1em; }
.portrait .frame { height: auto; max-height: 80%; }
.portrait .picture { width: 100%; height: auto; max-height: 100%; }
.frame > span { position: absolute; top: 1.8mm; padding: 0.5mm 1.5mm; border-radius: 0.8mm; background: rgb(14 14 14 / 80%); color: #fff; font-size: 7pt; font-weight: 700; line-height: 1.2; }
.number { left: 1.8mm; max-width: 50%; overflow: hidden; text-overflow: ellipsis; white-space: nowrap; }
.frame > .status { right: 1.8mm; border: 0.15mm solid color-mix(in srgb, var(--tone) 40%, transparent); background: linear-gradient(0deg, color-mix(in srgb, var(--tone) 20%, transparent) 0 100%), rgb(14 14 14 / 80%); color: var(--tone); font-size: 5.5pt; letter-spacing: 0.08em; }

.words { display: flex; flex: 1; flex-direction: column; gap: 0.5mm; min-height: 0; padding: 1.4mm 2.6mm; }
.words > * { flex: none; }
h3 { font-size: 8.5pt; font-weight: 600; line-height: 1.2; -webkit-line-clamp: 2; }
h3.code { letter-spacing: 0.1em; text-transform: uppercase; }
.meta { color: #6f6f6f; font-size: 6pt; -webkit-line-clamp: 1; }
.desc { color: #3a3a3a; line-height: 1.25; -webkit-line-clamp: 4; }
.notes { margin-top: auto; padding-top: 0.8mm; border-top: 0.15mm dashed #b0b0b0; color: #6f6f6f; font-size: 6.2pt; font-style: italic; line-height: 1.25; -webkit-line-clamp: 2; }
.notes > svg { width: 1em; height: 1em; margin-right: 0.4em; vertical-align: -0.12em; fill: none; stroke: currentcolor; }
.portrait .notes { -webkit-line-clamp: 6; }
`;
