// Starts the script that is named: `node scripts/run.cjs start`. An old Node can't read the others, so this one keeps to
// what every Node understands and says which is needed.
const least = /(\d+)\.(\d+)/.exec(require('../package.json').engines.node).slice(1).map(Number);
const [major, minor] = process.versions.node.split('.').map(Number);
if (major < least[0] || (major === least[0] && minor < least[1])) {
  console.error(`ZEMRO needs Node.js ${least.join('.')} or newer, and this is ${process.versions.node}. Get it from https://nodejs.org.`);
  process.exit(1);
}
const [name] = process.argv.splice(2, 1);
import(`./${name}.mjs`);
