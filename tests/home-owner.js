// Loaded before the program: who is at work is the owner of the home folder, whoever has started it.
import { syncBuiltinESMExports } from 'node:module';
import os from 'node:os';
import { basename } from 'node:path';

const user = { ...os.userInfo(), username: basename(os.homedir()) };
os.userInfo = () => user;
syncBuiltinESMExports();
