/*
 * Starts the application: error logging and reporting are installed before `App.init` runs, so
 * that they are in place when the start fails.
 */
import { App } from './components/app/app';
import { CONFIG } from './config/config';
import { createLogger } from './services/log/logger';
import { installGlobalErrorLogging, logEnvironment } from './services/log/page-logging';
import { installErrorReporting } from './services/reporting/error-reporting';

installGlobalErrorLogging();
installErrorReporting();
logEnvironment(CONFIG.VERSION);
App.init().catch((error) => createLogger('App').error('App init failed:', error));
