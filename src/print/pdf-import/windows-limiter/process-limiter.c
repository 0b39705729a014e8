// Runs one program within a limit of memory on Windows, where nothing on the command line
// could set one. The program gets this one's standard input, output and error, and its
// status becomes this one's.
//
//     PdfProcessLimiter.exe PARENT PROGRAM ARGUMENTS…
//
// PARENT is the process id of whoever asked: when it ends, so does the program.
// `node build-limiter.js` makes the program and its manifest anew.

#include <windows.h>
#include <stdlib.h>
#include <wchar.h>

// MEMORY_BYTES comes from the build, which writes it into the manifest, too.

static int unavailable(void) {
  static const char reason[] = "PDF_LIMITER_UNAVAILABLE\n";
  DWORD written;
  WriteFile(GetStdHandle(STD_ERROR_HANDLE), reason, sizeof reason - 1, &written, NULL);
  return 1;
}

// Behind the next argument of a command line and the blanks that follow it. What comes
// then is handed on as it stands, so that no quote gets lost.
static wchar_t *behind_argument(wchar_t *text) {
  BOOL quoted = FALSE;
  for (; *text && (quoted || (*text != L' ' && *text != L'\t')); text++)
    if (*text == L'"') quoted = !quoted;
  while (*text == L' ' || *text == L'\t') text++;
  return text;
}

// Everything in this job ends when its last handle closes, which is when this program ends.
static HANDLE limited_job(void) {
  JOBOBJECT_EXTENDED_LIMIT_INFORMATION limits = {0};
  limits.BasicLimitInformation.LimitFlags =
      JOB_OBJECT_LIMIT_JOB_MEMORY | JOB_OBJECT_LIMIT_KILL_ON_JOB_CLOSE |
      JOB_OBJECT_LIMIT_DIE_ON_UNHANDLED_EXCEPTION;
  limits.JobMemoryLimit = MEMORY_BYTES;
  HANDLE job = CreateJobObjectW(NULL, NULL);
  if (job && SetInformationJobObject(job, JobObjectExtendedLimitInformation, &limits,
                                     sizeof limits))
    return job;
  return NULL;
}

int wmain(int count, wchar_t **arguments) {
  if (count < 3) return unavailable();
  HANDLE parent = OpenProcess(SYNCHRONIZE, FALSE, wcstoul(arguments[1], NULL, 10));
  HANDLE job = limited_job();
  if (!parent || !job) return unavailable();

  STARTUPINFOW startup = {.cb = sizeof startup, .dwFlags = STARTF_USESTDHANDLES};
  startup.hStdInput = GetStdHandle(STD_INPUT_HANDLE);
  startup.hStdOutput = GetStdHandle(STD_OUTPUT_HANDLE);
  startup.hStdError = GetStdHandle(STD_ERROR_HANDLE);
  HANDLE passed[] = {startup.hStdInput, startup.hStdOutput, startup.hStdError};
  for (int i = 0; i < 3; i++) SetHandleInformation(passed[i], HANDLE_FLAG_INHERIT, 1);

  // It does nothing before the limit holds.
  PROCESS_INFORMATION program;
  wchar_t *command = behind_argument(behind_argument(GetCommandLineW()));
  if (!CreateProcessW(NULL, command, NULL, NULL, TRUE, CREATE_SUSPENDED, NULL, NULL, &startup,
                      &program))
    return unavailable();
  if (!AssignProcessToJobObject(job, program.hProcess)) {
    TerminateProcess(program.hProcess, 1);
    return unavailable();
  }
  ResumeThread(program.hThread);

  HANDLE ends[] = {program.hProcess, parent};
  DWORD status = 1;
  if (WaitForMultipleObjects(2, ends, FALSE, INFINITE) == WAIT_OBJECT_0)
    GetExitCodeProcess(program.hProcess, &status);
  return (int)status;
}
