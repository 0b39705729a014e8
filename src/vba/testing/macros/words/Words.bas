Attribute VB_Name = "Words"
' Counts the words of a text with a Dictionary.
Sub Main()
    Dim counts As Object, word, mark
    Set counts = CreateObject("Scripting.Dictionary")
    counts.CompareMode = vbTextCompare

    text = "The cat saw the dog. The dog saw nothing, the cat ran."
    For Each mark In Array(".", ",")
        text = Replace(text, mark, "")
    Next
    For Each word In Split(text, " ")
        If counts.Exists(word) Then
            counts(word) = counts(word) + 1
        Else
            counts.Add word, 1
        End If
    Next

    Dim best, most As Integer
    For Each word In counts.Keys
        If counts(word) > most Then
            most = counts(word)
            best = word
        End If
    Next word
    MsgBox "Most frequent: " & best & " (" & most & ")", vbInformation, "Words"
    MsgBox counts.Count & " different words"
    counts.Remove "NOTHING"
    Debug.Print Join(counts.Keys, ",")
End Sub
