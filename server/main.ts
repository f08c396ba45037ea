/*
 * Runs once, from top to bottom, and the steps build on each other: the data folder comes before
 * the database, the database before the accounts, sessions, documents and files that share it, and
 * the first accounts before the server listens. Roles are records among the documents, so the
 * sessions and the account calls reach them through callbacks. An error before `started` is set
 * ends the process with its reason, while a later one is only reported.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { Worker } from 'node:worker_threads';
import { openAccounts } from './accounts/accounts';
import { accountCalls } from './accounts/calls';
import { knownDevices } from './accounts/known-devices';
import { openSessions } from './accounts/sessions';
import { complain, endWithReason } from './cannot-start';
import { DATABASE_FILE, openDatabase } from './database';
import { health, projectConfiguration, publicSettings } from './deployment';
import { documentCalls } from './documents/calls';
import { openDocuments } from './documents/store';
import { documentStreams } from './documents/streams';
import { fileService } from './files/service';
import { FILES_FOLDER, openFiles } from './files/store';
import { ensureFirstAccount } from './first-accounts';
import { analyzeImage } from './functions/analyze-image';
import { callableFunctions } from './functions/functions';
import { markInUse, openInstallation, refuseLostDatabase, reserveFolder } from './installation';
import { listen } from './listen';
import { storeMasterPin } from './master-pin';
import { pages } from './pages';
import { hasRole, withdrawRole } from './role-records';
import { fileGuard } from './rules/file-guard';
import { documentGuard } from './rules/guard';
import { exemptFromDocumentRules, exemptFromFileRules, withServiceKey } from './service-key';
import { readSettings } from './settings';
import { openPhotoReader } from './thermometer/photo-reader';

// Starts the server that stands in for the cloud project: creates its parts, and maps URL paths to them.

/** Reads a configuration file that real cloud projects use too, such as `firestore.rules`. */
const projectFile = (name: string) => readFileSync(join(import.meta.dirname, '../..', name), 'utf8');

// Adds the time to each error, to help find its cause.
const print = console.error;
// `print` keeps the original function: calling `console.error` in here would call this function
// again, without end.
console.error = (...complaint) => print(new Date().toISOString(), ...complaint);

// Writing fails once the terminal is closed. Logging that error would fail again, without end.
for (const output of [process.stdout, process.stderr]) output.on('error', () => {});

let started = false;
// Rejected promises that nobody handles arrive here too, since Node raises them as uncaught
// exceptions by default.
process.on('uncaughtException', (error) => {
  // Once the server runs, an error in one answer must not stop it for everybody else.
  if (started) complain(error);
  else endWithReason(error);
});

const settings = readSettings(process.env);
reserveFolder(settings.dataFolder);
// SQLite creates a missing file when it opens a database, so the search for a lost one has to come
// first.
refuseLostDatabase(settings.dataFolder);
const database = openDatabase(join(settings.dataFolder, DATABASE_FILE));
const installation = openInstallation(database);

const guard = exemptFromDocumentRules(documentGuard(projectFile('firestore.rules')));
const indexes = JSON.parse(projectFile('firestore.indexes.json'));
const documents = openDocuments({ database, indexes, guard });

const accounts = openAccounts(database);
/**
 * The callback looks for the role's record each time it is called, so it does not depend on the
 * roles at the start.
 */
const sessions = openSessions(database, accounts, installation.secret(), (email) =>
  hasRole(documents, email),
);
const identify = withServiceKey(sessions.identify, settings.serviceKey);

const files = openFiles(database, join(settings.dataFolder, FILES_FOLDER));

const first = { installation, accounts, documents };
const technician = await ensureFirstAccount('tech', settings.technician, first);
await ensureFirstAccount('superadmin', settings.superadmin, first);
await storeMasterPin(documents, settings.masterPin);
// Comes after the first accounts and the PIN are stored: a start that fails in those steps never
// gets here.
markInUse(settings.dataFolder);

const signIn = accountCalls(accounts, sessions, knownDevices(installation.secret()), ({ email }) =>
  withdrawRole(documents, email),
);

/**
 * Passes a way to create workers instead of one worker, so the photo reader decides when a thread
 * starts.
 */
const readPhoto = openPhotoReader(() => new Worker(join(import.meta.dirname, 'photo-worker.js')));
const functions = { analyzeImage: analyzeImage(readPhoto) };

/**
 * Streams and calls share one store, guard and `identify`, so both ways to the documents apply the
 * same rules to the same caller.
 */
const server = await listen(settings, [
  ['/identitytoolkit.googleapis.com/', signIn],
  ['/securetoken.googleapis.com/', signIn],
  ['/google.firestore.v1.Firestore/', documentStreams({ documents, guard, identify })],
  ['/v1/projects/', documentCalls({ documents, guard, identify })],
  [
    '/v0/b/',
    fileService(
      files,
      exemptFromFileRules(fileGuard(projectFile('storage.rules'))),
      documents.find,
      identify,
    ),
  ],
  ['/functions/', callableFunctions(functions, identify)],
  ['/__/firebase/init.json', projectConfiguration],
  ['/deployment.json', publicSettings(settings, technician)],
  ['/health', health],
  ['/', pages(join(import.meta.dirname, '../app'))],
]);
// Set only once `listen` has succeeded, so that a failure up to here still ends the process.
started = true;
console.log(`Ready: ${server.address}`);
for (const address of server.otherAddresses) console.log(`On other devices: ${address}`);

/**
 * The worker gets the name of the database, because an open connection cannot be handed to another
 * thread.
 */
const check = new Worker(join(import.meta.dirname, 'database-check.js'), { workerData: database.name });
// Without a listener, an `error` event would be thrown as an exception. `unref` lets the process
// end while the check still runs.
check.on('error', complain).unref();

for (const signal of ['SIGINT', 'SIGTERM'] as const) {
  // After the first signal, `once` removes this handler. A second signal of the same kind then
  // ends the process at once, even if stopping hangs.
  process.once(signal, async () => {
    await server.stop();
    // Only after the server has stopped, since a request that is still being answered may need the
    // database.
    database.close();
    process.exit();
  });
}
